import { bigClassIpc } from '@classroom/bridge';
import type { RemoteInput } from '@common/remote-control';

/** Mouse and keys of this machine, moved by the main process. */
export class RobotSender {
  sendToRobot(commandId: number, data?: RemoteInput): void {
    bigClassIpc.send('robot', commandId, data);
  }
}
