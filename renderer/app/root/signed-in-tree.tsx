import { RouterProvider } from 'react-router';
import { ROUTER } from './routes.tsx';

/** All that stands around the screens of someone who is signed in. */
export default function SignedInTree() {
  return <RouterProvider router={ROUTER} />;
}
