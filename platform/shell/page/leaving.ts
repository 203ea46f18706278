/** Addresses that name a file to save, never a document of somebody else. */
const OWN_FILE = /^(blob|data):/;

/**
 * Watches how a page comes to its end. Another address is left to main, which lets downloads pass and
 * nothing else. A page that is being closed makes the browser ask main, which answers at once.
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
    // Loading anew and saving a file look like an end, but are nothing to ask about.
    isLoading = true;
    setTimeout(() => (isLoading = false));
  });
  addEventListener('beforeunload', (event) => {
    if (!isLoading) event.preventDefault();
  });
}
