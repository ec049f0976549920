/*
 * Renders one `SearchSelect` with as many generated options as the query's `options` says; without
 * that parameter the list is empty.
 */
import { createRoot } from 'react-dom/client';
import { SearchSelect } from '#renderer/ui/search-select.tsx';

const count = Number(new URLSearchParams(location.search).get('options'));
const options = Array.from({ length: count }, (_, index) => ({ value: `v${index}`, label: `Commune ${index}` }));

const root = document.getElementById('root');
if (root) createRoot(root).render(<SearchSelect value={null} options={options} onValueChange={() => {}} />);
