/*
 * Lets viewers download documents that were sent in the chat. The address names a live and a
 * message, never a file: the message leads to a library entry, and that to a path on disk.
 * Wherever this chain breaks, the answer is the same 404 page.
 */
import { existsSync } from 'node:fs';
import { ChatKind } from '@common/live-messages';
import { parsedJson } from '@common/parsed-json';
import { VIEWER_DOCUMENTS_PATH } from '../../../../viewer/wire';
import type { CloudServices, RawHandler } from '../../../contract';
import { mediaType, sendFile } from '../../../http/file';
import { sendPage } from '../../../http/page';
import { findOwnFiles } from '../../../storage/own-files';
import { find } from '../../../world/find';
import type { ChatRecord, Studio } from '../../../world/studio-model';

/** `user_type` */
const TEACHER = 1;
const FILE = 1;
const NOT_SENT = '<p>这份文件已经不在讨论中了</p><p lang="en">This file is no longer in the chat</p>';

/** A document of the live's library, as long as the message with which a teacher has sent it stands in the chat. */
function sentDocument({ chat, library }: Studio, messageId: string) {
  // Each condition shuts something out: a text that merely contains a file's id, a viewer's
  // message, and one that is no longer shown.
  const isMeant = ({ comment_id, content_type, user_type, is_show }: ChatRecord) =>
    comment_id === messageId && content_type === ChatKind.file && user_type === TEACHER && is_show !== 0;
  const content = parsedJson<{ file_id: unknown }>(chat.find(isMeant)?.org_msg_content);
  // The message lends only the id; name and address come from the library.
  return library.find(({ id, kind }) => kind === FILE && id === content?.file_id)?.fields;
}

/**
 * Going through a buffer replaces broken surrogate pairs, on which `encodeURIComponent` would
 * throw. 'a b.pdf' becomes 'a%20b.pdf'.
 */
const attachment = (name: string) =>
  `attachment; filename*=UTF-8''${encodeURIComponent(Buffer.from(name).toString())}`;

export function sentDocuments(services: CloudServices): RawHandler {
  const pathOf = findOwnFiles(services);

  return async (request, response, { pathname }) => {
    if (!pathname.startsWith(VIEWER_DOCUMENTS_PATH)) return false;
    // 'live_1/sent' gives both ids; without a second part the message id is empty.
    const [aliveId, messageId = ''] = pathname.slice(VIEWER_DOCUMENTS_PATH.length).split('/');
    const studio = find(services.world.data.lives, aliveId)?.studio;
    const document = studio && sentDocument(studio, messageId);
    const path = document && pathOf(String(document.file_url));
    if (path && existsSync(path)) {
      const name = String(document.file_name);
      response.setHeader('Content-Disposition', attachment(name));
      // A stored copy would outlast the recall of the message.
      response.setHeader('Cache-Control', 'no-store');
      await sendFile(request, response, path, mediaType(name));
    } else sendPage(response, '404', NOT_SENT, 'body{padding:24px}', 404);
    return true;
  };
}
