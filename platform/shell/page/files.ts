/** Addresses that a page can show already. */
const SHOWABLE = /^(https?|data|blob):/i;

export function fileUrl(source: string | File, key: string): string {
  if (typeof source !== 'string') return URL.createObjectURL(source);
  if (!source || SHOWABLE.test(source)) return source;
  return `/shell/file?${new URLSearchParams({ path: source, key })}`;
}
