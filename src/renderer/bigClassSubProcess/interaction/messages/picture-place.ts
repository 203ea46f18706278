const WIDEST_PX = 216;
const HIGHEST_PX = 266;

/** Keeps a picture's place while it loads: its address tells its size in device pixels. */
export function placeOf(address: string, ratio = devicePixelRatio): { width?: string; aspectRatio?: string } {
  if (!address.startsWith('http') || !URL.canParse(address)) return {};
  const query = new URL(address).searchParams;
  const width = Number(query.get('width'));
  const height = Number(query.get('height'));
  if (!(width > 0 && height > 0)) return {};
  const scale = Math.min(1, (WIDEST_PX * ratio) / width, (HIGHEST_PX * ratio) / height);
  return { width: `${Math.round((width * scale) / ratio)}px`, aspectRatio: `${width} / ${height}` };
}
