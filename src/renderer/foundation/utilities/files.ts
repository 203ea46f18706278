const HASHED_BYTES = 10 * 1024 * 1024;
const LONGER_SIDE_PX = 1920;
const QUALITY = 0.6;

/** Names a file by its content: MD5 of its first 10 MiB, in hexadecimal digits. */
export async function fileMd5(file: Blob): Promise<string> {
  const [{ default: SparkMD5 }, bytes] = await Promise.all([
    import('spark-md5'),
    file.slice(0, HASHED_BYTES).arrayBuffer(),
  ]);
  return SparkMD5.ArrayBuffer.hash(bytes);
}

export function dataUrlToFile(dataUrl: string, name: string): File {
  const [, type, content] = /^data:([^;,]+);base64,(.*)$/s.exec(dataUrl) ?? [];
  if (content === undefined) throw new Error('Not a Base64 data address');
  return new File([Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))], name, { type });
}

/** Data address of a picture (a file, or a web or data address), its longer side at most 1920 px. */
export async function compressImage(source: Blob | string): Promise<string> {
  const picture = typeof source === 'string' ? await (await fetch(source)).blob() : source;
  const bitmap = await createImageBitmap(picture);
  const scale = Math.min(1, LONGER_SIDE_PX / Math.max(bitmap.width, bitmap.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(bitmap.width * scale);
  canvas.height = Math.round(bitmap.height * scale);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return canvas.toDataURL(picture.type, QUALITY);
}
