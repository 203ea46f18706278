import { LocalStore } from '@foundation/settings';
import type { AvEngine, EnginePlugin } from '@platform/av-engine';
import { BeautyStyle } from '@platform/av-engine/constants';
import { useBeautyModule, useStatusBarModule } from '../../store';
import { AccountSettings, type AccountServices } from './account-settings';
import { backgroundPictures } from './background-pictures';
import { parametersOf, readBeauty, storeBeauty } from './beauty-config';
import type { Strengths } from './beauty-items';

const PLUGIN = 'fu-mac';
export const BLURRED = 'falsification';

/** `effects`: beauty and background of the own picture, here and for the viewers. */
export class LiveEffects {
  private plugin: EnginePlugin | undefined;

  readonly account: AccountSettings;

  constructor(
    private readonly engine: AvEngine,
    services: AccountServices,
  ) {
    this.account = new AccountSettings(services);
  }

  /** Once it is known what the shop may use. False: the chosen background is lost. */
  async start(): Promise<boolean> {
    const beauty = useBeautyModule();
    if (beauty.advancedBeauty) this.load();
    if (!this.plugin) {
      this.doWithout();
      return true;
    }
    await this.account.load();
    if (this.isBeautyOn) this.apply(parametersOf(readBeauty() ?? {}));
    if (this.showBackground(this.background)) return true;
    this.setBackground('');
    return false;
  }

  private load(): void {
    this.engine.initPluginManager();
    this.engine.setPluginCallback((_id, code) => {
      if (code < 0) this.doWithout();
    });
    this.engine.addPlugin({ id: PLUGIN, path: '', type: 1 });
    this.plugin = this.engine.getPluginList().find(({ id }) => id === PLUGIN);
    this.plugin?.enable();
  }

  private doWithout(): void {
    this.plugin = undefined;
    useBeautyModule().disabledAdvancedBeauty();
    this.setBasicBeauty();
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
    const { mode, type, beauty, white } = useStatusBarModule().beautyState;
    const { TRTCBeautyStyleSmooth: smooth, TRTCBeautyStyleNature: natural } = BeautyStyle;
    const style = type === 'TRTCBeautyStyleSmooth' ? smooth : natural;
    this.engine.setBeautyStyle(style, mode ? beauty : 0, mode ? white : 0, 0);
  }

  /** "", blurred, or the key of a picture. */
  get background(): string {
    return LocalStore.getSingleData('virtualBgState') ?? '';
  }

  /** False: the picture is lost, and nothing has changed. */
  setBackground(choice: string): boolean {
    if (!this.showBackground(choice)) return false;
    LocalStore.setData({ virtualBgState: choice });
    this.account.keepBackground(choice);
    return true;
  }

  private showBackground(choice: string): boolean {
    const isPicture = choice !== '' && choice !== BLURRED;
    const picture = isPicture ? backgroundPictures().find(({ key }) => key === choice) : undefined;
    if (isPicture && !picture) return false;
    this.apply({
      'segmentation.enable': choice ? 1 : 0,
      'segmentation.virtualbackground': choice === BLURRED,
      'segmentation.bg_img_path': picture?.path ?? '',
    });
    return true;
  }
}
