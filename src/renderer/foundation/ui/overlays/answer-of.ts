import { createApp, h, ref, type Component, type VNode } from 'vue';
import { monitorViews } from '../../reports/error-monitor';

/** Longer than a dialog takes to fade out. */
const REMOVAL_DELAY_MS = 400;

/** Shows a dialog that no view holds. The returned function takes it away once it has faded out. */
export function mountDialog(render: () => VNode): () => void {
  const app = createApp({ render });
  monitorViews(app);
  app.mount(document.createElement('div'));
  return () => setTimeout(() => app.unmount(), REMOVAL_DELAY_MS);
}

/**
 * Shows a dialog for one question and gives what it emits as `answer`. `props` is read while the dialog
 * is open, so what it shows can follow the time.
 */
export function answerOf<Answer>(dialog: Component, props: () => object): Promise<Answer> {
  return new Promise((resolve) => {
    const open = ref(true);
    const remove = mountDialog(() =>
      h(dialog, {
        ...props(),
        open: open.value,
        onAnswer(answer: Answer) {
          open.value = false;
          remove();
          resolve(answer);
        },
      }),
    );
  });
}
