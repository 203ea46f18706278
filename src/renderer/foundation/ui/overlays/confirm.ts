import { h, ref } from 'vue';
import { mountDialog } from './answer-of';
import CustomDialog from './CustomDialog.vue';
import type { CustomDialogProps, DialogAnswer } from './custom-dialog';

interface OpenQuestion {
  confirmType: string | undefined;
  withdraw(): void;
}

const questions = new Set<OpenQuestion>();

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
        remove();
      },
    };

    const settle = (answer: DialogAnswer) => {
      question.withdraw();
      if (answer === 'moreButtonClick') resolve(answer);
      else if (answer) resolve(undefined);
      else reject();
    };

    const remove = mountDialog(() =>
      h(CustomDialog, {
        isConfirm: true,
        type: 'warning',
        width: 400,
        ...options,
        ref: dialog,
        onConfirm: settle,
        onHide: () => settle(false),
      }),
    );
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
