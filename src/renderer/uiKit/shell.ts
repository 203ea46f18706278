/** Lets the page run in a plain browser too, as `uiKit.html` or `en/uiKit.html`: a shell without settings. */
if (!window.shell) {
  const nothing = () => {};
  window.shell = {
    can: { frameless: false, hide: false, onTop: false, globalKeys: false, sourceList: false },
    send: nothing,
    sendSync: (channel) => (channel === 'storeGet' ? {} : undefined),
    ask: async () => undefined,
    sendTo: nothing,
    on: nothing,
    once: nothing,
    off: nothing,
    fileUrl: (source) => (typeof source === 'string' ? source : URL.createObjectURL(source)),
  };
}
