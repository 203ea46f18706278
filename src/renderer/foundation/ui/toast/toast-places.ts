import { shallowRef } from 'vue';

/** The page's `<ToastPlace>` that is shown; two while one view takes over from another. */
export const toastPlaces = shallowRef<readonly HTMLElement[]>([]);
