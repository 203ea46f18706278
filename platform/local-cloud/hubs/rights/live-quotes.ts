import type { ChatRecord } from '../../world/studio-model';

type Fields = Record<string, unknown>;

const isOfQuote = (name: string) => /^(org_)?src_/.test(name);

/** A viewer's message, whose quote says what the quoted one says. Nothing else is quoted. */
export function withTrueQuote(chat: readonly ChatRecord[], record: Fields): Fields {
  const own = Object.fromEntries(Object.entries(record).filter(([name]) => !isOfQuote(name)));
  const { src_comment_id: id, src_nick_name, src_msg_content } = record;
  if (!id) return own;
  // An answer to an answer bears the id of the message that began it.
  const thread = chat.filter(
    ({ comment_id, src_comment_id, is_show }) => is_show && [comment_id, src_comment_id].includes(String(id)),
  );
  const said =
    thread.find((one) => one.wx_nickname === src_nick_name && one.org_msg_content === src_msg_content) ??
    thread.find(({ comment_id }) => comment_id === id);
  if (!said) return own;
  return {
    ...own,
    src_comment_id: id,
    src_user_id: said.user_id,
    src_nick_name: said.wx_nickname,
    src_wx_avatar: said.wx_avatar,
    src_msg_content: said.org_msg_content,
    src_content_type: said.content_type,
    src_type: said.type,
  };
}
