/** Lets the page run in a plain browser too: a shell that knows the language of `?lang=en` and no more. */
if (!window.shell) {
  const language = new URLSearchParams(location.search).get('lang') === 'en' ? 'en' : 'zh';
  const nothing = () => {};
  window.shell = {
    can: { frameless: false, hide: false, onTop: false, globalKeys: false, sourceList: false },
    send: nothing,
    sendSync: (channel) => (channel === 'storeGet' ? { language } : undefined),
    sendTo: nothing,
    on: nothing,
    once: nothing,
    off: nothing,
    fileUrl: (source) => (typeof source === 'string' ? source : URL.createObjectURL(source)),
  };
}
