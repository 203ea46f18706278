import { ref } from 'vue';

/** How many `<ToastPlace>` the page has; two while one view takes over from another. */
export const toastPlaces = ref(0);
