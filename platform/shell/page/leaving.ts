/** Addresses that name a file to save, never a document of somebody else. */
const OWN_FILE = /^(blob|data):/;

/**
 * Intercepts navigation. Navigation to another address is cancelled and handed to main, which allows
 * downloads only. Closing the page raises a `beforeunload` dialog, which main answers.
 */
export function watchLeaving(leaveTo: (address: string) => void): void {
  let isLoading = false;
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination;
    if (sameDocument) return;
    const { origin, pathname } = new URL(url);
    const isOwnPage = origin === location.origin && pathname === location.pathname;
    const isOwnDownload =
      event.downloadRequest !== null && (origin === location.origin || OWN_FILE.test(url));
    if (!isOwnPage && !isOwnDownload) {
      event.preventDefault();
      leaveTo(event.formData ? '' : url);
      return;
    }
    // Reloads and downloads also fire `beforeunload`, but need no dialog.
    isLoading = true;
    setTimeout(() => (isLoading = false));
  });
  addEventListener('beforeunload', (event) => {
    if (!isLoading) event.preventDefault();
  });
}
