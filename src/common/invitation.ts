const LONGEST_KEY = 512;

/**
 * The invitation key of a link such as `velmora:///?privateKey=K`, alone or inside a text, where it ends
 * at a space or the next "//". Links come from outside: anything that is no printable key counts as none.
 */
export function privateKeyOf(text: string): string | undefined {
  const [, query = ''] = /[a-z][a-z\d+.-]*:\/\/[^?\s]*\?((?:(?!\/\/)[\x21-\x7e])*)/i.exec(text) ?? [];
  const [, encoded] = /(?:^|&)privateKey=([^&]*)/.exec(query) ?? [];
  if (!encoded) return undefined;
  try {
    // Reserved characters stay as they came: the server knows its keys in that form.
    const key = decodeURI(encoded);
    return key.length <= LONGEST_KEY && /^[\x20-\x7e]+$/.test(key) ? key : undefined;
  } catch {
    return undefined;
  }
}
