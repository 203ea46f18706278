import { createApp, h, ref } from 'vue';
import CustomDialog from './CustomDialog.vue';
import type { CustomDialogProps, DialogAnswer } from './custom-dialog';

interface OpenQuestion {
  confirmType: string | undefined;
  withdraw(): void;
}

const questions = new Set<OpenQuestion>();

/** Longer than the dialog takes to fade out. */
const REMOVAL_DELAY_MS = 400;

/**
 * Asks the user. Resolves when confirmed, with "moreButtonClick" for the third button, and rejects
 * with nothing when cancelled or closed.
 */
export function confirm(options: CustomDialogProps = {}): Promise<'moreButtonClick' | undefined> {
  return new Promise((resolve, reject) => {
    const dialog = ref<InstanceType<typeof CustomDialog>>();

    const question: OpenQuestion = {
      confirmType: options.confirmType,
      withdraw() {
        questions.delete(question);
        dialog.value?.hide('notReject');
        setTimeout(() => app.unmount(), REMOVAL_DELAY_MS);
      },
    };

    const settle = (answer: DialogAnswer) => {
      question.withdraw();
      if (answer === 'moreButtonClick') resolve(answer);
      else if (answer) resolve(undefined);
      else reject();
    };

    const app = createApp({
      render: () =>
        h(CustomDialog, {
          isConfirm: true,
          type: 'warning',
          width: 400,
          ...options,
          ref: dialog,
          onConfirm: settle,
          onHide: () => settle(false),
        }),
    });
    app.mount(document.createElement('div'));
    questions.add(question);
    dialog.value?.show();
  });
}

/** `if (await isConfirmed({ title: t('…') })) …`: for questions that end in nothing but yes or no. */
export const isConfirmed = (options: CustomDialogProps): Promise<boolean> =>
  confirm(options).then(
    () => true,
    () => false,
  );

/** Takes the first open question of this `confirmType` away; its promise never settles. */
export function dismissConfirm(confirmType: string): void {
  [...questions].find((question) => question.confirmType === confirmType)?.withdraw();
}
