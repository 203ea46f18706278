/**
 * Of names and values: more than lists of all members of the largest class have. Reading empty ones takes far longer
 * than a text of the same length, and everybody waits for it.
 */
export const MOST_PARTS = 20_000;

/** Letters in texts count nothing: reports hold logs, which are full of brackets. */
function hasManyParts(json: string): boolean {
  let parts = 0;
  let isInText = false;
  for (let at = 0; at < json.length && parts <= MOST_PARTS; at += 1) {
    const letter = json[at];
    if (letter === '"') isInText = !isInText;
    else if (isInText) at += letter === '\\' ? 1 : 0;
    else if (letter === '[' || letter === '{' || letter === ',') parts += 1;
  }
  return parts > MOST_PARTS;
}

/** JSON that anybody can send. Throws for what is none, and for more parts than any client sends. */
export function readJson(json: string): unknown {
  if (hasManyParts(json)) throw new RangeError(`More than ${MOST_PARTS} parts`);
  return JSON.parse(json);
}
