/**
 * The server decides first, and then everybody is told. When that fails, the server takes it back: what viewers
 * have heard and what it holds agree.
 */
export async function storeAndTell(
  store: () => Promise<unknown>,
  tell: () => Promise<void>,
  takeBack: () => Promise<unknown>,
): Promise<void> {
  await store();
  try {
    await tell();
  } catch (error) {
    // A server out of reach is asked what holds as soon as the messages are back.
    await takeBack().catch(() => {});
    throw error;
  }
}
