const LONGEST_KEY = 512;

/**
 * The invitation key of a link such as `velmora:///?privateKey=K`. Links come from outside: anything
 * that is no printable key counts as none.
 */
export function privateKeyOf(link: string): string | undefined {
  const [, query = ''] = /^[a-z][a-z\d+.-]*:\/\/[^?]*\?(.*)$/is.exec(link) ?? [];
  const [, encoded] = /(?:^|&)privateKey=([^&]*)/.exec(query) ?? [];
  if (!encoded) return undefined;
  try {
    const key = decodeURIComponent(encoded);
    return key.length <= LONGEST_KEY && /^[\x20-\x7e]+$/.test(key) ? key : undefined;
  } catch {
    return undefined;
  }
}
