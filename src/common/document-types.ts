/** Documents that a live's teachers send, by suffix: 1 pdf, 2 slides, 3 text, 4 tables. */
export const DOCUMENT_TYPES: Readonly<Record<string, number>> = {
  pdf: 1,
  ppt: 2,
  pptx: 2,
  doc: 3,
  docx: 3,
  xls: 4,
  xlsx: 4,
};
