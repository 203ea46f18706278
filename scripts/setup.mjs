import { execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Brings a fresh machine to the point where the client can be built and run. Needs Node alone. */

export const root = fileURLToPath(new URL('..', import.meta.url));

const STAMP = join(root, 'node_modules', '.installed');
const BROWSER_NAMES = [
  'chromium',
  'google-chrome',
  'google-chrome-stable',
  'chromium-browser',
  'microsoft-edge',
];

export function run(command, args, options = {}) {
  const result = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (result.error) throw result.error;
  return result.status ?? 1;
}

function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === wanted) return;
  console.log('Installing packages …');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const status = run(npm, ['ci', '--no-audit', '--no-fund'], { shell: process.platform === 'win32' });
  if (status !== 0) throw new Error('The packages could not be installed; see the lines above.');
  mkdirSync(join(root, 'node_modules'), { recursive: true });
  writeFileSync(STAMP, wanted);
}

function answers(command, args) {
  try {
    return execFileSync(command, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    return '';
  }
}

/** Elsewhere the client itself finds the browser and says what to install. */
function installBrowser() {
  if (process.platform !== 'linux') return;
  const missing = [];
  const hasBrowser =
    process.env.CHROMIUM ||
    process.argv.some((argument) => argument.startsWith('--chromium=')) ||
    BROWSER_NAMES.some((name) => answers('sh', ['-c', `command -v ${name}`]));
  if (!hasBrowser) missing.push('chromium');
  if (!answers('fc-list', [':lang=zh'])) missing.push('fonts-noto-cjk', 'fontconfig');
  if (missing.length === 0) return;

  const canInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version');
  if (!canInstall) {
    if (!hasBrowser) {
      throw new Error(
        'No Chromium, Chrome or Edge was found. Install one (Debian, Ubuntu: sudo apt install chromium fonts-noto-cjk) or name it with --chromium=PATH.',
      );
    }
    console.log('No Chinese font was found; Chinese texts may show as boxes (Debian: fonts-noto-cjk).');
    return;
  }
  console.log(`Installing ${missing.join(', ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const quiet = { env, stdio: ['ignore', 'ignore', 'inherit'] };
  run('apt-get', ['update'], quiet);
  if (run('apt-get', ['install', '-y', '--no-install-recommends', ...missing], quiet) !== 0) {
    throw new Error(`Debian's packages could not be installed: ${missing.join(', ')}`);
  }
}

export function setUp({ browser = true } = {}) {
  installPackages();
  if (browser) installBrowser();
}

/** Runs a script's main part; its errors are for people, so only their text is shown. */
export async function main(action) {
  try {
    process.exitCode = (await action()) ?? 0;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
}
