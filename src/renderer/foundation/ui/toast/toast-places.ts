import { ref } from 'vue';

/** How many `<ToastPlace>` the page has; two while one view takes over from another. */
export const toastPlaces = ref(0);

/** Where the longest toast in a place ends, in pixels from the window's left; 0 without one. */
export const toastEnd = ref(0);
