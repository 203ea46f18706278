/*
 * Runs the notice for a share that found no screens: show() opens it, and act() does what
 * confirmText offers, either another try or a report. The choice, and the texts with it, follow
 * actionType in the share store. hide() leaves that state as it is, so it carries over to the next
 * opening, while cancel() clears it and tells the caller that the share was given up.
 */
import { promiseTimeout } from '@vueuse/core';
import { computed, ref } from 'vue';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';

const PAUSE_MS = 1000;
const SHARE_REPORT = 1;
const REPORT_TEXT = '屏幕共享失败：未获取到屏幕列表';

interface Outcomes {
  onRecovered(): void;
  onGivenUp(): void;
}

/** After a share without any screen to choose: one more try, then a report to the operator. */
export function useShareFailed({ onRecovered, onGivenUp }: Outcomes) {
  const { services } = useClassroom();
  const share = useScreenShareModule();
  const isOpen = ref(false);
  const isLoading = ref(false);

  const mayReport = computed(() => share.shareFailed.actionType === 'feedback');
  const title = computed(() => t(mayReport.value ? 'c_shareFailedReason' : 'c_shareOpenFailed'));
  const confirmText = computed(() => t(mayReport.value ? 'c_feedback' : 'retry'));
  // Without a second argument the count is read afresh at each call, so a new actionType leaves it
  // unchanged.
  const keep = (actionType: string, times = share.shareFailed.times) =>
    share.commit('updateShareFailed', { actionType, times });

  function show(): void {
    isLoading.value = false;
    if (share.getIsSelfScreenSharing) {
      toast.error(t('c_shareOpenFailed'));
      return;
    }
    // On a first failure times is 0 and a retry is offered. retry() raises it to 1, so the next
    // show() goes straight to the report unless cancel() has set it back to 0.
    if (share.shareFailed.times > 0) keep('feedback');
    isOpen.value = true;
  }

  function hide(): void {
    isOpen.value = false;
    isLoading.value = false;
    share.commit('updateShareIsLoading', false);
  }

  function cancel(): void {
    hide();
    keep('', 0);
    onGivenUp();
  }

  async function act(): Promise<void> {
    if (isLoading.value) return;
    isLoading.value = true;
    if (mayReport.value) await report();
    else await retry();
    isLoading.value = false;
  }

  async function retry(): Promise<void> {
    keep('retry', share.shareFailed.times + 1);
    await promiseTimeout(PAUSE_MS);
    // The user may have given up meanwhile.
    if (!isOpen.value) return;
    if (services.quorvoTrtc.screens.getScreenCaptureList().length === 0) {
      // The notice stays open, and the changed actionType makes the next act() a report.
      keep('feedback');
      return;
    }
    keep('success');
    hide();
    onRecovered();
  }

  async function report(): Promise<void> {
    const content = JSON.stringify({ report_text: [REPORT_TEXT] });
    try {
      await services.user.errorReport(content, usePersonalInfoModule().getSelfUserId, SHARE_REPORT);
    } catch (error) {
      // A failed report leaves the notice open, and act() then clears isLoading, so it can be sent
      // again.
      leaveTrace(error);
      toast.error(t('c_reportFailed'));
      return;
    }
    toast.success(t('SendSuccessHandler'));
    await promiseTimeout(PAUSE_MS);
    // The user may have closed the notice himself, and be starting another share.
    if (isOpen.value) cancel();
  }

  return { isOpen, isLoading, title, confirmText, show, hide, cancel, act };
}
