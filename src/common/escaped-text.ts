const ENTITIES = { '<': '&lt;', '>': '&gt;', '"': '&quot;' } as const;
const LETTERS: Record<string, string> = Object.fromEntries(
  Object.entries(ENTITIES).map(([letter, entity]) => [entity, letter]),
);

/** Text travels escaped, since some clients show it as markup. Escaping twice changes nothing more. */
export const escapeText = (text: string): string =>
  text.replace(/[<>"]/g, (letter) => ENTITIES[letter as keyof typeof ENTITIES]);

export const unescapeText = (text: string): string =>
  text.replace(/&(lt|gt|quot);/g, (entity) => LETTERS[entity]!);
