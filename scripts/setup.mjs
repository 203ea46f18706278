import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { root, run, together } from './tools.mjs';

/** Brings a fresh machine to the point where the client can be built and run. Needs Node alone. */

const LEAST_NODE = 20;
const LONGEST_UPDATE_S = 600;
const INSTALLED = join(root, 'node_modules', '.installed');
const FOUND_FONTS = join(root, '.cache', 'fonts');
/** With fonts as wide as those of most documents: Calibri, Cambria, Arial, Times. Chats have emoji, too. */
const OFFICE_PACKAGES = [
  'libreoffice-impress',
  'libreoffice-writer',
  'fonts-crosextra-carlito',
  'fonts-crosextra-caladea',
  'fonts-liberation',
  'fonts-noto-color-emoji',
];
/** Debian packs the texts of its browser apart from it. */
const BROWSER_TEXTS = '/usr/lib/chromium/locales';
const TEXTS_PACKAGE = 'chromium-l10n';
const QUIET = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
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

const isOnPath = (name) =>
  process.env.PATH.split(delimiter).some((folder) => folder && existsSync(join(folder, name)));

/** Fonts by the patterns of `fc-list`. It takes a while: those that were there once are not looked for again. */
function hasFonts(...patterns) {
  const found = existsSync(FOUND_FONTS) ? readFileSync(FOUND_FONTS, 'utf8').split('\n') : [];
  const others = patterns.filter((pattern) => !found.includes(pattern));
  if (others.length === 0) return true;
  if (others.some((pattern) => answer('fc-list', [pattern]) === '')) return false;
  mkdirSync(dirname(FOUND_FONTS), { recursive: true });
  writeFileSync(FOUND_FONTS, [...found, ...others].join('\n'));
  return true;
}

/** Debian has a command for each part of LibreOffice, other systems one for all. */
const hasOffice = () =>
  (existsSync('/etc/debian_version') ? ['loimpress', 'lowriter'] : ['soffice']).every(isOnPath) &&
  hasFonts('Carlito', ':lang=und-zsye');

/** What this machine lacks, by Debian's names, and what that means for the client. */
function findMissing() {
  const missing = [];
  const hasBrowser =
    process.env.CHROMIUM ||
    process.argv.some((argument) => argument.startsWith('--chromium=')) ||
    BROWSER_NAMES.some(isOnPath);
  if (!hasBrowser) {
    const effect = 'No Chromium, Chrome or Edge was found; --chromium=PATH names one elsewhere.';
    missing.push({ packages: ['chromium', TEXTS_PACKAGE], effect, isNeeded: true });
  } else if (existsSync(BROWSER_TEXTS) && !existsSync(join(BROWSER_TEXTS, 'zh-CN.pak'))) {
    const effect = 'The choice of a screen to share is in English.';
    missing.push({ packages: [TEXTS_PACKAGE], effect });
  }
  if (!hasFonts(':lang=zh')) {
    missing.push({ packages: ['fonts-noto-cjk', 'fontconfig'], effect: 'Chinese texts may show as boxes.' });
  }
  if (process.env.DISPLAY && !isOnPath('xdotool')) {
    missing.push({ packages: ['xdotool'], effect: 'Nobody can be given control of a shared screen.' });
  }
  if (!hasOffice()) {
    const effect =
      'Without LibreOffice and its fonts presentations look simpler than they are, old ones fail, and emoji may show as boxes.';
    missing.push({ packages: OFFICE_PACKAGES, effect });
  }
  return missing;
}

/** What is to be installed now; people who can't have it done are told, and go on where possible. */
function packagesToInstall() {
  const missing = findMissing();
  const names = missing.flatMap(({ packages }) => packages);
  const isDebianRoot = process.getuid() === 0 && existsSync('/etc/debian_version');
  if (missing.length === 0 || isDebianRoot) return names;
  const advice = [
    ...missing.map(({ effect }) => effect),
    `This helps on Debian and Ubuntu: sudo apt install ${names.join(' ')}`,
  ].join('\n');
  if (missing.some(({ isNeeded }) => isNeeded)) throw new Error(advice);
  console.log(advice);
  return [];
}

// A machine that has just started may be busy with its own updates.
const installCommand = (names) => [
  ...['install', '-y', '--no-install-recommends'],
  ...['-o', `DPkg::Lock::Timeout=${LONGEST_UPDATE_S}`, ...names],
];

async function installSystemPackages(names) {
  if (names.length === 0) return;
  console.log(`Installing ${names.join(', ')} …`);
  const quiet = { env: QUIET, stdio: ['ignore', 'ignore', 'inherit'] };
  await run('apt-get', ['update'], quiet);
  if ((await run('apt-get', installCommand(names), quiet)) === 0) return;
  // One that can't be had has kept the others away.
  const failed = [];
  for (const name of names) {
    if ((await run('apt-get', installCommand([name]), quiet)) !== 0) failed.push(name);
  }
  if (failed.length === 0) return;
  const trouble = `These packages could not be installed: ${failed.join(', ')}`;
  if (findMissing().some(({ isNeeded }) => isNeeded)) throw new Error(trouble);
  console.log(trouble);
}

/** 80 MB that only documents wait for, by the process id in OFFICE_SETUP. It ends even if the client doesn't last. */
function installOffice() {
  console.log('Installing LibreOffice in the background …');
  const command = ['-c', 'apt-get update; exec apt-get "$@"', 'sh', ...installCommand(OFFICE_PACKAGES)];
  const installer = spawn('sh', command, { env: QUIET, stdio: 'ignore', detached: true });
  installer.on('exit', (code) => code !== 0 && console.log('LibreOffice could not be installed'));
  installer.unref();
  process.env.OFFICE_SETUP = String(installer.pid);
}

export async function setUp({ browser = true } = {}) {
  if (Number.parseInt(process.versions.node) < LEAST_NODE) {
    throw new Error(`Node ${LEAST_NODE} or newer is needed; this is ${process.version}.`);
  }
  // On other systems the client itself finds the browser and says what to install.
  const names = browser && process.platform === 'linux' ? packagesToInstall() : [];
  const isNow = (name) => !OFFICE_PACKAGES.includes(name);
  await together([installSystemPackages(names.filter(isNow)), installPackages()]);
  if (!names.every(isNow)) installOffice();
}
