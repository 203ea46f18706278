import { entranceIpc } from '@foundation/bridge';

/** Address of a page or file that the entrance server hands out. */
export function serverAddress(path: string): string {
  const { protocol, hostname, port, isDomain } = entranceIpc.getConfig(
    'entrance',
    'protocol',
    'hostname',
    'port',
    'isDomain',
  );
  return `${protocol}://${hostname}${isDomain ? '' : `:${port}`}${path}`;
}
