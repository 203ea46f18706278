import type { SettingsRecord } from '@common/settings';
import type { FaultyNetwork } from '@foundation/testing/faulty-network';
import { createSilentEngine, type Pick } from '@foundation/testing/silent-engine';
import type { UiMode } from '../constants/streams';
import type { AnswerDialog, TeacherPage } from './teacher-page';
import type { ViewerPage } from './viewer-page';
import type { WholeLive } from './whole-live';

const RECONNECTION_MS = 700;

/** What somebody can do now: how often beside other things, what it is, and how it is done. */
export type Act = [weight: number | false | undefined, what: string, run: () => unknown];

abstract class Person {
  network: FaultyNetwork | undefined;
  protected closePage = () => {};

  constructor(
    readonly name: string,
    readonly userId: string,
    protected readonly token: string,
    readonly live: WholeLive,
  ) {}

  protected tell = (...words: unknown[]) => this.live.log(`${this.name}: ${words.map(String).join(' ')}`);

  /** The computer loses the network for a while. */
  breakOff(ms: number): void {
    const { network } = this;
    network?.cut();
    setTimeout(() => network?.mend(), ms);
  }

  /** Only one service is lost. */
  lose(service: string, ms: number): void {
    const { network } = this;
    network?.lose(service);
    setTimeout(() => network?.mend(), ms);
  }

  /** The window goes without a word. */
  vanish(): void {
    this.closePage();
    this.network = undefined;
  }
}

export class Teacher extends Person {
  page: TeacherPage | undefined;
  /** A question covers everything else. */
  private questions = 0;
  private settings: Partial<SettingsRecord> = {};
  engine: ReturnType<typeof createSilentEngine> | undefined;

  enter(): void {
    const { pages, platform, record, networkOf } = this.live;
    const { app_id, alive_id } = record;
    this.network = networkOf(this.name);
    // The picker of a window that has gone chooses nothing.
    const engine = createSilentEngine(this.pick, () => {
      if (this.page && this.engine === engine) this.shows('screen');
    });
    this.engine = engine;
    const { window, exports, close } = pages.teacher(this.network, this.tell);
    this.closePage = close;
    const settings = {
      ...this.settings,
      token: this.token,
      role: 0,
      real_user_id: this.userId,
      public_class_app_id: app_id,
      publicClass: JSON.stringify({ app_id, alive_id, user_id: this.userId, live_type: 0 }),
    };
    this.page = exports.enterLive({
      shell: { config: { platform: platform.cloud.origin }, settings },
      av: this.engine.platform,
      answer: this.answer,
      onToast: ({ type, message }) => {
        this.tell(`reads “${message}”`);
        if (type === 'error') this.givesUp();
      },
      onClosed: () => {
        this.tell('the window closes');
        window.dispatchEvent(new window.Event('pagehide'));
        this.vanish();
      },
    });
  }

  override vanish(): void {
    super.vanish();
    if (this.page) this.settings = this.page.shell.settings;
    this.page = undefined;
    this.questions = 0;
    this.givesUp();
  }

  /** Viewers have to see this from now on; `undefined`: one thing or the other. */
  shows(kind: UiMode | undefined): void {
    const room = this.page?.stores.room;
    // No press brings a guest of a round table on stage: what he chooses off it is over.
    const wasOnStage = room !== undefined && room.isRoundTable && !room.isHost;
    this.live.presses.push({ by: this, kind, at: Date.now(), wasOnStage });
  }

  /** Should somebody choose it in this moment, it may end. */
  mayEnd(): void {
    this.live.presses.splice(-1, 0, { by: this, kind: undefined, at: Date.now() });
  }

  get latestPress(): UiMode | undefined {
    return this.live.presses.at(-1)?.kind;
  }

  /** The teacher has changed his mind, or knows that his press was refused. */
  private givesUp(): void {
    const latest = this.live.presses.at(-1);
    if (latest?.by === this) latest.kind = undefined;
  }

  private readonly pick = (): Pick => {
    const { mood } = this.live;
    const outcome = mood.isHit(0.8) ? 'screen' : mood.oneOf(['cancelled', 'refused by the system'] as const);
    return { ms: mood.between(500, 5000), outcome, startMs: mood.between(150, 2000) };
  };

  get canPress(): boolean {
    const isHidden = this.page?.shell.sent.some(({ channel }) => channel === 'hidePublicClass');
    // The browser's picker covers the page.
    return Boolean(this.page?.tools()) && this.questions === 0 && !isHidden && !this.engine!.isPicking();
  }

  override breakOff(ms: number): void {
    super.breakOff(ms);
    const { engine } = this;
    engine?.emit('onConnectionLost');
    setTimeout(() => engine?.emit('onConnectionRecovery'), ms + RECONNECTION_MS);
  }

  private readonly answer: AnswerDialog = (view, dialog) => {
    const { page } = this;
    const { mood } = this.live;
    const isOnlyTold = dialog.cancelText === '';
    const isYes = isOnlyTold || mood.isHit(0.85);
    if (view === 'CustomDialog') this.tell(`“${dialog.title} ${dialog.message ?? ''}”: ${isYes}`);
    const answers: Record<string, () => void> = {
      CustomDialog: () => (isYes ? call(dialog.onConfirm, true) : call(dialog.onHide)),
      FinishLive: () => call(dialog.onAnswer, this.live.isLastStorm ? 'end' : 'pause'),
      LiveEndPanel: () => call(dialog.onAnswer),
    };
    this.questions += 1;
    setTimeout(
      () => {
        if (this.page !== page) return;
        this.questions -= 1;
        if (!isYes) this.givesUp();
        answers[view]?.();
      },
      mood.between(300, 3000),
    );
  };

  /** Presses what the room offers where something has failed. False: nothing has. */
  help(): boolean {
    const { page } = this;
    if (!page) return false;
    const isOutside = page.home.isFailureShown.value;
    if (isOutside) {
      this.tell('tries again to enter');
      void page.home.retry();
    }
    const hasSent = page.tools()?.sendFailedAgain() ?? false;
    return isOutside || hasSent;
  }
}

export class Viewer extends Person {
  page: ViewerPage | undefined;

  enter(): void {
    const { pages, platform, record, networkOf } = this.live;
    this.network = networkOf(this.name);
    const { exports, close } = pages.viewer(this.network, this.tell, platform.cloud.origin);
    this.closePage = close;
    this.page = exports.watchLive(record.alive_id, this.token);
  }

  override vanish(): void {
    super.vanish();
    this.page = undefined;
  }
}

const call = (listener: unknown, ...values: unknown[]) =>
  (listener as ((...values: unknown[]) => void) | undefined)?.(...values);
