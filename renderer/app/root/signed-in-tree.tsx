/*
 * Mounts the router and, for as long as someone is signed in, runs the background work on the
 * shared query cache.
 */
import { useEffect } from 'react';
import { RouterProvider } from 'react-router';
import { follow_colleagues } from '#renderer/app/backend/follow-colleagues.ts';
import { keep_lists_fresh } from '#renderer/app/backend/shared-lists.ts';
import { answer_about_unsaved_work } from '#renderer/ui/unsaved-elsewhere.ts';
import { QUERY_CLIENT } from './query-client.ts';
import { resume_failed_reads } from './resume-failed-reads.ts';
import { ROUTER } from './routes.tsx';

/** The providers and the frame around the signed-in screens. */
export default function SignedInTree({ email }: { email: string | undefined }) {
  // Each of these effects returns what its function returns, here the one that stops the watching,
  // so leaving the tree ends it.
  useEffect(() => resume_failed_reads(QUERY_CLIENT), []);
  useEffect(() => keep_lists_fresh(QUERY_CLIENT), []);
  useEffect(() => follow_colleagues(QUERY_CLIENT), []);
  useEffect(() => answer_about_unsaved_work(email), [email]);
  return <RouterProvider router={ROUTER} />;
}
