/** "mp4" for every name that holds ".mp4", so that "lesson.mp4.part" counts as a video. */
export function getFileExtension(name: string): string {
  return name.includes('.mp4') ? 'mp4' : name.slice(name.lastIndexOf('.') + 1).toLowerCase();
}

/** About 13 hexadecimal digits. */
export function randomId(): string {
  return Math.random().toString(16).slice(2);
}

/** "13800000001" → "138****0001", also inside a longer text. */
export function maskPhone(text = ''): string {
  return text.replace(/(\d{3})\d{4}(\d{4})/, '$1****$2');
}

/** Shown for people without a name of their own; `title` in the language of the window. */
export function defaultUserName(id = '', title = '用户'): string {
  return title + id.slice(-4);
}

/** A value for `background`: the picture of an address fills the area, a colour stays as it is. */
export function toBackground(text = ''): string {
  return /^https?:/.test(text) ? `center / cover url(${JSON.stringify(text)})` : text;
}

/** 85 (pay 85 %) → "8.5" in Chinese, "15%" off in English. */
export function formatDiscount(discount: number, language: 'zh' | 'en'): string {
  return language === 'en' ? `${100 - discount}%` : `${Math.floor(discount / 10)}.${discount % 10}`;
}

/** Large and small part of a formatted discount: ["8", ".5"] or ["15", "%"]. */
export function splitDiscount(discount: string): [large: string, small: string] {
  const end = discount.search(/[.%]/);
  return end < 0 ? [discount, ''] : [discount.slice(0, end), discount.slice(end)];
}
