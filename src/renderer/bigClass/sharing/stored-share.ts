import { ImCustomMsgKinds as Kinds, SwitchStatus } from '@classroom/constants';
import { useScreenShareModule, type StoredMultiShare } from '@classroom/store';
import type { ServicesRoot } from '../services/services-root';
import type { StoredSharing } from '../services/tool-service';

/** A share of several as the server keeps it. */
export function toMultiShare(stored: Partial<StoredSharing>): StoredMultiShare {
  const status = SwitchStatus[Number(stored.current_switch_status)];
  return {
    isMultiShare: Boolean(stored.is_multi_share),
    controllerId: stored.controller_id || '',
    puppetId: stored.puppet_id || '',
    isAllowControl: Boolean(Number(stored.is_allow_control)),
    screenType: Number(stored.screen_type) ? 'window' : 'screen',
    switchStatus: (status ?? 'fulfilled') as StoredMultiShare['switchStatus'],
    perspectiveFollow: true,
  };
}

/** This client has begun a share while it didn't know of a colleague's: of the two the usual one goes on. */
export function hearOfColleague(
  { quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>,
  stored: StoredMultiShare,
): void {
  const share = useScreenShareModule();
  const { isMultiShare, controllerId, puppetId } = stored;
  if (!isMultiShare || controllerId === share.getControllerId) return;
  const data = { action: 'switch', content: { controllerId, puppetId } } as const;
  quorvoMsg.hear({ type: Kinds.SCREEN_SHARE_MSG, data, userId: controllerId });
  if (controllerId === share.getControllerId) share.initScreenSharing(stored);
}

/** The end or the next turn of a share that went on without this client. */
export function hearOfSharing(
  { quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>,
  stored: StoredMultiShare,
): void {
  const share = useScreenShareModule();
  const { isMultiShare, controllerId, puppetId } = stored;
  const before = share.getCurrentSharingUserId;
  if (isMultiShare && puppetId === before) return;
  const data = isMultiShare
    ? ({ action: 'switch', content: { controllerId, puppetId, prePuppetId: before } } as const)
    : ({ action: 'quit', content: { prePuppetId: before } } as const);
  // The server's record decides who leads, not what this client knew before.
  share.commit('setControllerId', controllerId);
  quorvoMsg.hear({ type: Kinds.SCREEN_SHARE_MSG, data, userId: controllerId });
}
