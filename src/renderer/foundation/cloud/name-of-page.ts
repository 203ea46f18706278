import { ownTexts } from '../language';

const text = ownTexts({ page: { zh: '第 {page} 页，共 {count} 页', en: 'Page {page} of {count}' } });

/** For the board's picture of a document. */
export const nameOfPage = (page: number, count: number): string => text('page', { page, count });
