import type { Size } from '@common/geometry';
import { RobotCommands, type RemoteInput, type RemoteKey, type RemotePosition } from '@common/remote-control';
import type { InputDriver, Modifier, MouseButton } from './driver';
import { KEY_NAMES } from './key-names';

/** A release can get lost with the helper's connection, and nobody could click while the button is held. */
const LONGEST_SILENCE_MS = 10_000;

const CLICKS: Record<number, MouseButton> = {
  [RobotCommands.LEFT_CLICK]: 'left',
  [RobotCommands.MIDDLE_CLICK]: 'middle',
  [RobotCommands.RIGHT_CLICK]: 'right',
};

/** The screen fills the watched picture's height and stands in its middle, between black edges. */
function screenPoint({ clientX, clientY, video }: RemotePosition, screen: Size): [x: number, y: number] {
  const pictureWidth = (video.height * screen.width) / screen.height;
  const blackEdge = Math.max(0, (video.width - pictureWidth) / 2);
  const x = (screen.width / pictureWidth) * (clientX - blackEdge);
  const y = (screen.height / video.height) * clientY;
  if (!Number.isFinite(x) || !Number.isFinite(y)) throw new Error('A remote position lacks its picture');
  const within = (value: number, length: number) => Math.round(Math.min(Math.max(value, 0), length - 1));
  return [within(x, screen.width), within(y, screen.height)];
}

/** Executes remote-control commands as mouse and keyboard input. */
export class Robot {
  /** Runs while the button is pressed. */
  private hold: NodeJS.Timeout | undefined;

  constructor(
    private readonly driver: InputDriver,
    private readonly isMac = process.platform === 'darwin',
  ) {}

  obey(command: number, data: RemoteInput): void {
    const { driver } = this;
    const move = () => driver.move(...screenPoint(data as RemotePosition, driver.screenSize()));
    this.hold?.refresh();
    if (command === RobotCommands.PRESS) {
      move();
      driver.press();
      this.hold ??= setTimeout(() => this.release(), LONGEST_SILENCE_MS);
    } else if (command === RobotCommands.RELEASE) this.release();
    else if (command === RobotCommands.DRAG) {
      driver.drag(...screenPoint(data as RemotePosition, driver.screenSize()));
    } else if (command === RobotCommands.KEY) this.tap(data as RemoteKey);
    else if (CLICKS[command]) {
      move();
      driver.click(CLICKS[command]);
    }
  }

  /** Releases pressed buttons when remote control ends during a drag. */
  release(): void {
    if (this.hold) this.driver.release();
    clearTimeout(this.hold);
    this.hold = undefined;
  }

  end(): void {
    this.release();
    this.driver.close();
  }

  private tap({ keyCode, meta, shift, alt, control }: RemoteKey): void {
    const name = KEY_NAMES[keyCode];
    if (!name) return;
    const held: [boolean | undefined, Modifier][] = [
      [meta, this.isMac ? 'command' : 'window'],
      [shift, 'shift'],
      [alt, 'alt'],
      [control, 'control'],
    ];
    this.driver.tap(
      name,
      held.filter(([isHeld]) => isHeld).map(([, modifier]) => modifier),
    );
  }
}
