/** The operator's notice to teachers at their entry. It comes from the server: every field is checked. */
export interface CustomNotice {
  text: string;
  canClose: boolean;
  buttons: { id: string; text: string; event: string; url: string }[];
}

/** Events of buttons that end the notice; a link leaves it open. */
export const WAYS_OUT = ['cancelBtnEvent', 'closeBtnEvent', 'goUpdate'];

type Fields = Record<string, unknown>;
const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null;
const textOf = (value: unknown) => (value === undefined || value === null ? '' : String(value));

/** Undefined when there is nothing to show. */
export function readCustomNotice(answer: unknown): CustomNotice | undefined {
  if (!isRecord(answer) || Number(answer.display_state) !== 1) return undefined;
  const content: unknown = JSON.parse(textOf(answer.content));
  if (!isRecord(content)) return undefined;
  const buttons = (Array.isArray(content.buttonItems) ? content.buttonItems : [])
    .filter(isRecord)
    .map(({ id, text, event, url }) => ({
      id: textOf(id),
      text: textOf(text),
      event: textOf(event),
      url: textOf(url),
    }));
  const text = textOf(content.maintext);
  if (!text && buttons.length === 0) return undefined;
  // A notice without a way out would lock the room.
  const hasWayOut = buttons.some(({ event }) => WAYS_OUT.includes(event));
  return { text, buttons, canClose: Number(answer.can_close) === 1 || !hasWayOut };
}
