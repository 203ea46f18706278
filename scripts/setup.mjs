import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root, run } from './tools.mjs';

/** Brings a fresh machine to the point where the client can be built and run. Needs Node alone. */

const LEAST_NODE = 20;
const INSTALLED = join(root, 'node_modules', '.installed');
const BROWSER_NAMES = [
  'chromium',
  'google-chrome',
  'google-chrome-stable',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
];

async function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(INSTALLED) && readFileSync(INSTALLED, 'utf8') === wanted) return;
  console.log('Installing packages …');
  const isWindows = process.platform === 'win32';
  const status = await run(
    isWindows ? 'npm.cmd' : 'npm',
    ['ci', '--include=dev', '--prefer-offline', '--no-audit', '--no-fund', '--loglevel=error'],
    { shell: isWindows },
  );
  if (status !== 0) {
    throw new Error('The packages could not be installed. The first start needs the network.');
  }
  writeFileSync(INSTALLED, wanted);
}

function answer(command, args) {
  try {
    return execFileSync(command, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    return '';
  }
}

const isOnPath = (name) => answer('sh', ['-c', `command -v ${name}`]) !== '';

/** What this machine lacks, by Debian's names, and what that means for the client. */
function findMissing() {
  const missing = [];
  const hasBrowser =
    process.env.CHROMIUM ||
    process.argv.some((argument) => argument.startsWith('--chromium=')) ||
    BROWSER_NAMES.some(isOnPath);
  if (!hasBrowser) {
    const effect = 'no Chromium, Chrome or Edge was found; --chromium=PATH names one elsewhere';
    missing.push({ packages: ['chromium'], effect, isNeeded: true });
  }
  if (!answer('fc-list', [':lang=zh'])) {
    missing.push({ packages: ['fonts-noto-cjk', 'fontconfig'], effect: 'Chinese texts may show as boxes' });
  }
  if (process.env.DISPLAY && !isOnPath('xdotool')) {
    missing.push({ packages: ['xdotool'], effect: 'nobody can be given control of a shared screen' });
  }
  return missing;
}

/** What is to be installed now; people who can't have it done are told, and go on where possible. */
function packagesToInstall() {
  const missing = findMissing();
  const names = missing.flatMap(({ packages }) => packages);
  const isDebianRoot = process.getuid() === 0 && existsSync('/etc/debian_version');
  if (missing.length === 0 || isDebianRoot) return names;
  const effects = missing.map(({ packages, effect }) => `\n  without ${packages[0]}: ${effect}`).join('');
  const advice = `Please install (Debian, Ubuntu: sudo apt install ${names.join(' ')})${effects}`;
  if (missing.some(({ isNeeded }) => isNeeded)) throw new Error(advice);
  console.log(advice);
  return [];
}

async function installSystemPackages(names) {
  if (names.length === 0) return;
  console.log(`Installing ${names.join(', ')} …`);
  const quiet = {
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  };
  await run('apt-get', ['update'], quiet);
  if ((await run('apt-get', ['install', '-y', '--no-install-recommends', ...names], quiet)) !== 0) {
    throw new Error(`These packages could not be installed: ${names.join(', ')}`);
  }
}

export async function setUp({ browser = true } = {}) {
  if (Number.parseInt(process.versions.node) < LEAST_NODE) {
    throw new Error(`Node ${LEAST_NODE} or newer is needed; this is ${process.version}.`);
  }
  // On other systems the client itself finds the browser and says what to install.
  const names = browser && process.platform === 'linux' ? packagesToInstall() : [];
  await Promise.all([installSystemPackages(names), installPackages()]);
}
