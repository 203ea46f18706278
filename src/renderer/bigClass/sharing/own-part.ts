import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { onePerClass } from '../one-per-class';
import type { ServicesRoot } from '../services/services-root';
import type { StoredSharing } from '../services/tool-service';

/** What this client alone knows of its part in a share of several. */
class OwnPart {
  /**
   * The others leave a share whose leader loses the room, so after a break he can only end it. One that has begun since
   * then, or gone on to the next screen, is followed, whether or not the server knows of it yet.
   */
  isFollowed = false;
  /** Changes that the server has not confirmed. */
  unsaved: Partial<StoredSharing> = {};
  private isInRoom = false;

  constructor({ quorvoMsg }: Pick<ServicesRoot, 'quorvoMsg'>) {
    quorvoMsg.on(`sendCustomSuccess-${Kinds.SCREEN_SHARE_MSG}`, ({ data }) => {
      if (data.action === 'launch' || data.action === 'switch') this.isFollowed = true;
    });
    quorvoMsg.on('txim-init', (isIn) => {
      // Also on the way back: without the gateway he was gone for the others. Each failed try says "out" once more.
      if (isIn !== this.isInRoom) this.isFollowed = false;
      this.isInRoom = isIn;
    });
  }

  get isSaved(): boolean {
    return Object.keys(this.unsaved).length === 0;
  }
}

export const ownPartOf = onePerClass(
  (services: Pick<ServicesRoot, 'quorvoMsg' | 'courseManage'>) => new OwnPart(services),
);
