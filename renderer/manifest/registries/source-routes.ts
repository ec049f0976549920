export type SourceRoute = {
  id: string;
  libelle: string;
  /** Lower case, with their dot. */
  extensions: readonly string[];
  media_types: readonly string[];
  /** A source that is not routed is refused, with its name as the reason. */
  status: 'routed' | 'not_routed';
  extractor: 'direct_text' | 'pdf_helper' | 'docx_helper' | 'html_helper' | 'none';
  /** The verdicts of the format probe that select this route. */
  probe_outcomes: readonly string[];
  signature?: FileSignature;
  label_key: string;
};

/** Bytes that the file must hold, in lower-case hexadecimal, and the highest offset at which they may start. */
export type FileSignature = { hex: string; max_offset: number };

type RouteRow = Pick<SourceRoute, 'id' | 'libelle' | 'extensions' | 'media_types' | 'signature'> &
  Partial<Pick<SourceRoute, 'extractor' | 'probe_outcomes'>>;

const PDF_HEADER: FileSignature = { hex: '255044462d', max_offset: 1019 };
const ZIP_HEADER: FileSignature = { hex: '504b0304', max_offset: 0 };
const COMPOUND_FILE_HEADER: FileSignature = { hex: 'd0cf11e0a1b11ae1', max_offset: 0 };

/** In order of preference: a file takes the first route with its extension, else the first with its media type. */
const ROUTE_ROWS: RouteRow[] = [
  {
    id: 'text',
    libelle: 'Texte',
    extensions: ['.md', '.markdown', '.txt'],
    media_types: ['text/markdown', 'text/plain'],
    extractor: 'direct_text',
  },
  {
    id: 'pdf_digital',
    libelle: 'PDF numérique',
    extensions: ['.pdf'],
    media_types: ['application/pdf'],
    extractor: 'pdf_helper',
    probe_outcomes: ['pdf', 'plat'],
    signature: PDF_HEADER,
  },
  {
    id: 'pdf_sandwich',
    libelle: 'PDF sandwich',
    extensions: ['.pdf'],
    media_types: ['application/pdf'],
    extractor: 'pdf_helper',
    probe_outcomes: ['sandwich'],
    signature: PDF_HEADER,
  },
  {
    id: 'pdf_scanned',
    libelle: 'PDF scanné',
    extensions: ['.pdf'],
    media_types: ['application/pdf'],
    extractor: 'pdf_helper',
    probe_outcomes: ['scan'],
    signature: PDF_HEADER,
  },
  {
    id: 'docx',
    libelle: 'Document Word',
    extensions: ['.docx'],
    media_types: ['application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
    extractor: 'docx_helper',
    probe_outcomes: ['docx_styles', 'docx_plat'],
    signature: ZIP_HEADER,
  },
  {
    id: 'legacy_word',
    libelle: 'Document Word ancien',
    extensions: ['.doc'],
    media_types: ['application/msword'],
    extractor: 'docx_helper',
    probe_outcomes: ['doc_via_docx_styles', 'doc_via_docx_plat'],
    signature: COMPOUND_FILE_HEADER,
  },
  {
    id: 'html',
    libelle: 'Document HTML',
    extensions: ['.html', '.htm'],
    media_types: ['text/html', 'application/xhtml+xml'],
    extractor: 'html_helper',
    probe_outcomes: ['html'],
  },
  {
    id: 'image',
    libelle: 'Image',
    extensions: ['.png', '.jpg', '.jpeg', '.tif', '.tiff'],
    media_types: ['image/png', 'image/jpeg', 'image/tiff'],
  },
  {
    id: 'email',
    libelle: 'Courriel',
    extensions: ['.eml', '.msg'],
    media_types: ['message/rfc822', 'application/vnd.ms-outlook'],
  },
];

/** How each kind of file is converted to text. A kind without an extractor is recognised but refused. */
export const SOURCE_ROUTES: readonly SourceRoute[] = ROUTE_ROWS.map(
  ({ extractor = 'none', probe_outcomes = [], signature, ...row }) => ({
    ...row,
    status: extractor === 'none' ? 'not_routed' : 'routed',
    extractor,
    probe_outcomes,
    ...(signature && { signature }),
    label_key: `documentation.process.source_extraction.route.${row.id}`,
  }),
);

/** By extension first, else by media type. */
export function route_of_file(name: string, media_type = ''): SourceRoute | undefined {
  const extension = name.includes('.') ? name.slice(name.lastIndexOf('.')).toLowerCase() : '';
  return (
    SOURCE_ROUTES.find(({ extensions }) => extensions.includes(extension)) ??
    SOURCE_ROUTES.find(({ media_types }) => media_types.includes(media_type))
  );
}
