import { bigClassIpc } from '@classroom/bridge';

/** What a helper's client may do here while a whole screen is shared. */
export const RobotCommands = {
  /** At a point of the shared picture. */
  PRESS: 1,
  RELEASE: 2,
  DRAG: 3,
  KEY: 4,
  CLICK: 5,
  MIDDLE_CLICK: 6,
  RIGHT_CLICK: 7,
} as const;

/** Mouse and keys of this machine, moved by the main process. */
export class RobotSender {
  sendToRobot(commandId: number, data?: unknown): void {
    bigClassIpc.send('robot', commandId, data);
  }
}
