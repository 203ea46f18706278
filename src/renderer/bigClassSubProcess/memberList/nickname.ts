export const NICKNAME_LIMIT = 16;

/** Latin letters are half as wide as Chinese characters. */
const widthOf = (character: string): number => (/[\u4e00-\u9fa5]/.test(character) ? 1 : 0.5);

export const nicknameSize = (name: string): number =>
  Math.ceil([...name].reduce((sum, character) => sum + widthOf(character), 0));

/** As much of the name as the limit allows. */
export function fitNickname(name: string): string {
  let fitting = '';
  let size = 0;
  for (const character of name.trimStart()) {
    size += widthOf(character);
    if (size > NICKNAME_LIMIT) break;
    fitting += character;
  }
  return fitting;
}
