import { spawn } from 'node:child_process';

/** The system's credential store. */
export interface KeyStore {
  /** Undefined when nothing is stored. */
  read(): Promise<string | undefined>;
  write(secret: string): Promise<void>;
  remove(): Promise<void>;
}

const ANSWER_TIMEOUT_MS = 5000;

function run(
  args: string[],
  { input = '', signal }: { input?: string; signal?: AbortSignal } = {},
): Promise<{ code: number | null; output: string }> {
  return new Promise((resolve, reject) => {
    const child = spawn('secret-tool', args, signal ? { signal } : { timeout: ANSWER_TIMEOUT_MS });
    let output = '';
    let complaint = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => (output += text));
    child.stderr.setEncoding('utf8').on('data', (text: string) => (complaint += text));
    child.stdin.on('error', () => undefined);
    child.on('error', reject);
    child.on('close', (code) => {
      if (code === null || complaint) reject(new Error(complaint.trim() || 'secret-tool did not answer'));
      else resolve({ code, output });
    });
    child.stdin.end(input);
  });
}

/** The desktop's key ring, reached through its own tool; each data folder has its own entry. */
function secretTool(dataFolder: string, end: AbortSignal): KeyStore {
  const entry = ['application', 'velmora', 'folder', dataFolder];
  return {
    async read() {
      // A locked key ring asks its user for the password, which takes as long as it takes.
      const { code, output } = await run(['lookup', ...entry], { signal: end });
      return code === 0 ? output : undefined;
    },
    async write(secret) {
      const { code } = await run(['store', '--label=Velmora', ...entry], { input: secret });
      if (code !== 0) throw new Error(`secret-tool ended with ${code}`);
    },
    async remove() {
      await run(['clear', ...entry]);
    },
  };
}

/** Undefined where no key store answers; `secret` is what it holds. Aborting `end` ends the question. */
export async function openKeyStore(
  dataFolder: string,
  end: AbortSignal,
): Promise<{ keyStore: KeyStore; secret: string | undefined } | undefined> {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return undefined;
  const keyStore = secretTool(dataFolder, end);
  try {
    return { keyStore, secret: await keyStore.read() };
  } catch {
    return undefined;
  }
}
