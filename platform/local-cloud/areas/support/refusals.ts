import { Refusal } from '../../contract';

/** Expected refusals; their texts are shown to the user. */

export const badFields = (zh: string, en: string) => new Refusal(400, { zh, en });
export const noRight = (zh = '你没有权限进行此操作', en = 'You may not do this') =>
  new Refusal(403, { zh, en });
export const notThere = (zh: string, en: string) => new Refusal(404, { zh, en });
/** Code 1: callers show the text as it stands. */
export const plainRefusal = (zh: string, en: string) => new Refusal(1, { zh, en });
