import { spawn } from 'node:child_process';

/** The system's credential store. */
export interface KeyStore {
  /** Undefined when nothing is stored. */
  read(): Promise<string | undefined>;
  write(secret: string): Promise<void>;
  remove(): Promise<void>;
}

const ANSWER_TIMEOUT_MS = 5000;

function run(command: string, args: string[], input = ''): Promise<{ code: number | null; output: string }> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { timeout: ANSWER_TIMEOUT_MS });
    let output = '';
    let complaint = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => (output += text));
    child.stderr.setEncoding('utf8').on('data', (text: string) => (complaint += text));
    child.stdin.on('error', () => undefined);
    child.on('error', reject);
    child.on('close', (code) => {
      if (code === null || complaint) reject(new Error(complaint.trim() || `${command} did not answer`));
      else resolve({ code, output });
    });
    child.stdin.end(input);
  });
}

/** The desktop's key ring, reached through its own tool; each data folder has its own entry. */
function secretTool(dataFolder: string): KeyStore {
  const entry = ['application', 'velmora', 'folder', dataFolder];
  return {
    async read() {
      const { code, output } = await run('secret-tool', ['lookup', ...entry]);
      return code === 0 ? output : undefined;
    },
    async write(secret) {
      const { code } = await run('secret-tool', ['store', '--label=Velmora', ...entry], secret);
      if (code !== 0) throw new Error(`secret-tool ended with ${code}`);
    },
    async remove() {
      await run('secret-tool', ['clear', ...entry]);
    },
  };
}

/** Undefined where no key store answers; `secret` is what it holds. */
export async function openKeyStore(
  dataFolder: string,
): Promise<{ keyStore: KeyStore; secret: string | undefined } | undefined> {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return undefined;
  const keyStore = secretTool(dataFolder);
  try {
    return { keyStore, secret: await keyStore.read() };
  } catch {
    return undefined;
  }
}
