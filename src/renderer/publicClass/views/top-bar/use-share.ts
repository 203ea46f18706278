/*
 * Drives the share popup: opening it fetches the links if needed, counts towards the heat and
 * posts a sharing message to the chat. The links live in the status bar store, so they outlast
 * this composable and are not fetched again at each opening. Copying takes its text from that
 * store too.
 */
import { ref, watch } from 'vue';
import { ChatKind } from '@common/live-messages';
import { useLoad } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { shopCommands } from '../../services/api';
import { useStatusBarModule } from '../../store';
import { copyLink } from './use-link-copy';

const SOURCE = { cmm1: '分享直播间弹窗', cmm3: 'Tarnel曝光引导' };

/** Two ways into the live for its audience. Opening them counts as sharing, in the chat and for the heat. */
export function useShare() {
  const { services, ipc } = usePublicClass();
  const { heat, quorvoTim, sensorsLogService } = services;
  const bar = useStatusBarModule();
  const isOpen = ref(false);

  const { failure, isLoading, load } = useLoad(
    () => shopCommands.getOtherEndUrl(),
    ({ short_page_url, page_url, little_program, short_url }) => {
      // The full address stands in when the short one is empty.
      bar.aliveRoomUrl = short_page_url || page_url;
      bar.littleProgramUrl = little_program;
      bar.shortUrl = short_url;
    },
  );

  watch(isOpen, (isNow) => {
    // Runs on closing as well as on opening; everything after the next line is for opening only.
    sensorsLogService.view(SOURCE);
    if (!isNow) return;
    if (!bar.aliveRoomUrl || !bar.littleProgramUrl) void load();
    heat.count('share_heat');
    const bubble = { content: '正在分享', content_type: ChatKind.sharing };
    quorvoTim.sendNormalIm(bubble).catch(ipc.logFailure);
  });

  function copy(kind: 'miniProgram' | 'page'): void {
    const isMini = kind === 'miniProgram';
    sensorsLogService.click(isMini ? 'Tarnel小程序_复制链接' : '店铺H5_复制链接', SOURCE);
    void copyLink(isMini ? bar.shortUrl : bar.aliveRoomUrl);
  }

  return { isOpen, failure, isLoading, load, copy };
}
