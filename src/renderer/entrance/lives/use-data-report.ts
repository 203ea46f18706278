/*
 * Loads a live's figures into `dataShare` when the room reports its end or when the caller asks
 * through `showDataShare`. Both ways share the same guards: the switch must have been loaded as
 * on, and the live needs both ids. Until the switch arrives, requests are dropped, not queued.
 */
import { onScopeDispose, ref, shallowRef } from 'vue';
import type { LiveRecord } from '@common/records';
import { failureText } from '@foundation/http';
import { translator } from '@foundation/language';
import { toast, useLoad } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities';
import { useEntrance } from '../page';
import { rememberLive } from './use-live-enter';

const SWITCH = 'elive_teacher_share_qrcode';
const ANY_SHOP = '*';
const UNITS = { zh: ['小时', '分', '秒'], en: ['h', 'm', 's'] };

export interface ShownReport {
  qrUrl: string;
  title: string;
  imgUrl: string;
  /** "01h12m45s" */
  totalTime: string;
}

/**
 * In Chinese "01:12:45" becomes "01小时12分45秒": each part takes the unit at its own position. A
 * missing or empty time counts as "00:00:00".
 */
const durationText = (time?: string | null) =>
  (time || '00:00:00')
    .split(':')
    .map((figure, index) => figure + UNITS[translator.locale][index])
    .join('');

/** The figures of a live, shown when it has just ended or when the user asks; a switch allows them. */
export function useDataReport() {
  const { ipc, services } = useEntrance();
  const isGrayDataShare = ref(false);
  const dataShare = shallowRef<ShownReport>();
  const begin = latestOnly();

  const { load: loadSwitch } = useLoad(
    () => services.lesson.grayList({ [SWITCH]: ANY_SHOP }),
    (switches) => (isGrayDataShare.value = Boolean(switches[SWITCH]?.[ANY_SHOP])),
  );

  async function showDataShare(live: Pick<LiveRecord, 'app_id' | 'alive_id'>): Promise<void> {
    if (!isGrayDataShare.value || !live.app_id || !live.alive_id) return;
    rememberLive(live);
    // Each request outdates the one before it, so a late answer or error of an older live neither
    // replaces the newer report nor raises a toast.
    const isLatest = begin();
    try {
      const report = await services.lesson.getTeacherDataReport(live.app_id, live.alive_id);
      if (!isLatest()) return;
      dataShare.value = {
        qrUrl: report.qr_url,
        title: report.title,
        imgUrl: report.img_url,
        totalTime: durationText(report.total_time),
      };
    } catch (error) {
      if (isLatest()) toast.error(failureText(error));
    }
  }

  void loadSwitch();
  onScopeDispose(ipc.registerIpcEvent('publicClassOver', showDataShare));
  return { isGrayDataShare, dataShare, showDataShare };
}
