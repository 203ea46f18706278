import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { latestOnly } from '@foundation/utilities/latest-only';
import type { AvEngine, EnginePlugin } from '@platform/av-engine';
import { BeautyStyle } from '@platform/av-engine/constants';
import { publicClassIpc } from '../../bridge';
import { useBeautyModule, useStatusBarModule } from '../../store';
import type { EffectsEvents, Notices } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import { AccountSettings, type AccountServices } from './account-settings';
import { parametersOf, readBeauty, storeBeauty } from './beauty-config';
import type { Strengths } from './beauty-items';

const PLUGIN = 'fu-mac';
export const BLURRED = 'falsification';
/** For whoever reads the report. */
const PLUGIN_FAILURES: Record<number, string> = {
  [-1]: '加载动态库错误',
  [-2]: '插件没有提供创建销毁函数',
  [-3]: '创建插件错误',
  [-4]: '插件初始化错误',
  [-5]: '插件加载资源文件错误',
};
/** Of the engine's own beauty, 0 to 9. */
const USUAL_LEVEL = 5;

/** A picture can be lost, or take so long to come that another choice has replaced it. */
type BackgroundOutcome = 'shown' | 'lost' | 'replaced';

interface Neighbours extends AccountServices {
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
  notices: Notices;
}

/** `effects`: beauty and background of the own picture, here and for the viewers. */
export class LiveEffects extends TinyEventEmitter<EffectsEvents> {
  private plugin: EnginePlugin | undefined;
  private readonly beginChoice = latestOnly();

  readonly account: AccountSettings;

  constructor(
    private readonly engine: AvEngine,
    private readonly services: Neighbours,
  ) {
    super();
    this.account = new AccountSettings(services);
  }

  /** Applies the teacher's effects once it is known what the shop may use. False: the chosen background is lost. */
  async start(): Promise<boolean> {
    const beauty = useBeautyModule();
    if (beauty.advancedBeauty) this.load();
    const isWanted = this.plugin !== undefined && (await this.isWantedAfterCrash());
    if (!isWanted) this.doWithout(this.plugin !== undefined);
    beauty.adviceFinished = true;
    if (!isWanted) return true;
    if (!LocalStore.getSingleData('isCrashPublicClass')) {
      this.services.quorvoErrorReport.report({ api_url: 'handleOpenCustomBeauty', api_msg: { err: '' } });
    }
    await this.account.load();
    beauty.beautyFinishInit = true;
    if (this.isBeautyOn) this.apply(parametersOf(readBeauty() ?? {}));
    const isLost = (await this.showBackground(this.background)) === 'lost';
    // The account keeps its choice: another time, or on another computer, the picture may be there.
    if (isLost) LocalStore.setData({ virtualBgState: '' });
    if (this.account.isAwaited) void this.followAccount();
    return !isLost;
  }

  /** The account's settings come late. What the teacher has chosen since stays. */
  async followAccount(): Promise<void> {
    if (!this.plugin) return;
    const before = this.background;
    try {
      await this.account.catchUp();
    } catch (error) {
      return publicClassIpc.logFailure(error);
    }
    this.apply(parametersOf(this.isBeautyOn ? (readBeauty() ?? {}) : {}));
    if ((await this.showBackground(this.background)) === 'lost')
      LocalStore.setData({ virtualBgState: before });
  }

  private load(): void {
    this.engine.initPluginManager();
    this.engine.setPluginCallback((id, code, msg) => {
      if (code < 0) this.lose({ code, plugId: id, msg });
    });
    this.engine.addPlugin({ id: PLUGIN, path: '', type: 1 });
    this.plugin = this.engine.getPluginList().find(({ id }) => id === PLUGIN);
    this.plugin?.enable();
  }

  /** The last live may have broken down under them. */
  private async isWantedAfterCrash(): Promise<boolean> {
    const isSuspected = this.isBeautyOn || this.background !== '';
    if (!isSuspected || !LocalStore.getSingleData('isCrashPublicClass')) return true;
    const isWanted = !(await this.services.notices.isConfirmed({
      type: 'error',
      title: t('l_banBackAndBeautyTitle'),
      message: t('l_banBackAndBeauty'),
      confirmText: t('l_disableBackAndBeauty'),
      cancelText: t('l_enableBackAndBeauty'),
    }));
    this.services.quorvoErrorReport.report({ api_url: 'beautyCrashedReuse', api_msg: { err: isWanted } });
    publicClassReport({ content: `出现崩溃是否继续使用高级美颜：${isWanted}` });
    return isWanted;
  }

  /** The viewers see the room behind the teacher from now on: he has to know. */
  private lose(failure: { code: number; plugId: string; msg: string }): void {
    if (!this.plugin) return;
    const info = PLUGIN_FAILURES[failure.code] ?? `Error Code: ${failure.code}, unrecognized error`;
    const err = { ...failure, info };
    this.services.quorvoErrorReport.report({ api_url: 'trtcPluginCallback', api_msg: { err } });
    publicClassReport({ content: '美颜插件加载失败' });
    this.emit('lost');
    this.doWithout();
  }

  private doWithout(isAfterCrash = false): void {
    this.plugin = undefined;
    useBeautyModule().disabledAdvancedBeauty(isAfterCrash);
    this.setBasicBeauty();
  }

  /** Whether the picture is being changed, which takes a good part of the processor. */
  get isUsed(): boolean {
    return this.plugin !== undefined && (this.isBeautyOn || this.background !== '');
  }

  private apply(parameters: Record<string, unknown>): void {
    this.plugin?.setParameter(JSON.stringify(parameters));
  }

  get isBeautyOn(): boolean {
    return LocalStore.getSingleData('isUseBeauty') === true;
  }

  /** Off keeps the strengths for later. */
  setBeauty(isOn: boolean, strengths: Strengths): void {
    LocalStore.setData({ isUseBeauty: isOn });
    storeBeauty(strengths);
    this.account.keepBeauty(isOn);
    this.apply(parametersOf(isOn ? strengths : {}));
  }

  /** The engine's own beauty, where there is no other. */
  setBasicBeauty(): void {
    const { type, beauty, white } = useStatusBarModule().beautyState;
    const { TRTCBeautyStyleSmooth: smooth, TRTCBeautyStyleNature: natural } = BeautyStyle;
    const style = type === 'TRTCBeautyStyleSmooth' ? smooth : natural;
    this.engine.setBeautyStyle(style, beauty, white, 0);
  }

  /** Each time it begins with the usual levels. */
  switchBasicBeauty(isOn: boolean): void {
    const level = isOn ? USUAL_LEVEL : 0;
    Object.assign(useStatusBarModule().beautyState, { mode: isOn, beauty: level, white: level });
    this.setBasicBeauty();
  }

  /** "", blurred, or the key of a picture. */
  get background(): string {
    return LocalStore.getSingleData('virtualBgState') ?? '';
  }

  /** Stores the choice only once the background is shown; after any other outcome the old one stays. */
  async setBackground(choice: string): Promise<BackgroundOutcome> {
    const outcome = await this.showBackground(choice);
    if (outcome === 'shown') {
      LocalStore.setData({ virtualBgState: choice });
      this.account.keepBackground(choice);
    }
    return outcome;
  }

  private async showBackground(choice: string): Promise<BackgroundOutcome> {
    const isLatest = this.beginChoice();
    const isPicture = choice !== '' && choice !== BLURRED;
    const path = isPicture ? await this.account.findPicture(choice) : '';
    if (!isLatest()) return 'replaced';
    if (path === undefined) return 'lost';
    this.apply({
      'segmentation.enable': choice ? 1 : 0,
      'segmentation.virtualbackground': choice === BLURRED,
      'segmentation.bg_img_path': path,
    });
    return 'shown';
  }
}
