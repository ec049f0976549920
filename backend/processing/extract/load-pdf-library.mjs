// Loads the PDF library and its worker. In Node 20 they replace `push`, for the sake of a rare error that older engines don't
// report, by a function that takes seven times as long: lists get their own back.
const { push } = Array.prototype;
await import('pdfjs-dist/legacy/build/pdf.mjs');
await import('pdfjs-dist/legacy/build/pdf.worker.mjs');
Object.defineProperty(Array.prototype, 'push', { value: push, writable: true, configurable: true });
