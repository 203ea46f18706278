/**
 * Runs a function in a worker of its own, where timers keep their pace while the window is hidden. The
 * function can use nothing from around it. Release `address` when the worker has ended.
 */
export function createWorkerFromFunction(body: () => void): { worker: Worker; address: string } {
  const address = URL.createObjectURL(new Blob([`(${body})()`], { type: 'text/javascript' }));
  return { worker: new Worker(address), address };
}
