/*
 * Carries typed messages between a sub-window and the class window, and sends a few window
 * commands, all over BridgeBase; the channel's name decides which values can be sent or handled.
 */
import type { Placement } from '@common/geometry';
import { createChannelOf, type SubWindowName } from '@common/pages';
import { BridgeBase } from '@foundation/bridge/bridge-base';
import type { MessageHandler, ReceivedChannel, ReceivedMessages } from '@foundation/bridge/page-messages';

/** Bridge of the big class's sub-windows. */
export class SubWindowIpc extends BridgeBase {
  notifyBigClassRenderer<Channel extends ReceivedChannel>(
    channel: Channel,
    ...values: ReceivedMessages[Channel]
  ): void {
    this.sendToTargetWindow('bigClass', channel, ...values);
  }

  onBigClassRenderer<Channel extends ReceivedChannel>(
    channel: Channel,
    handler: MessageHandler<ReceivedMessages[Channel]>,
  ): () => void {
    return this.registerIpcEvent(channel, handler);
  }

  hideWindow(): void {
    this.setDisplayWindow('bigClassMemberList', false);
  }

  screenShareQuit(): void {
    this.send('big-class-screen-share-quit');
  }

  /**
   * Starts no timer, unlike `createSubModule` of BigClassIpc, so a window that never reports
   * itself isn't logged from here.
   */
  createWindow(name: SubWindowName, placement?: Placement): void {
    this.send(createChannelOf(name), placement);
  }
}

export const subWindowIpc = new SubWindowIpc();
