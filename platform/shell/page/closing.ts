/**
 * A page that asks before it goes makes the browser ask main, which answers at once. Loading anew and
 * starting a download look the same to the page but are nothing to ask about.
 */
export function askBeforeClosing(): void {
  let isLoading = false;
  navigation.addEventListener('navigate', () => {
    isLoading = true;
    setTimeout(() => (isLoading = false));
  });
  addEventListener('beforeunload', (event) => {
    if (!isLoading) event.preventDefault();
  });
}
