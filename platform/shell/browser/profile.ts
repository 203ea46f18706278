import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';

/** Disables the browser's prompts: translation, password saving, session restore. */
const PREFERENCES = {
  // The browser's notice of a finished download hangs over the window's edge as a white box.
  download_bubble: { partial_view_enabled: false },
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  profile: { password_manager_enabled: false, exit_type: 'Normal' },
  // Earlier versions could be zoomed, and no key leads back.
  partition: { per_host_zoom_levels: null },
};

type Preferences = { [name: string]: unknown };

const isRecord = (value: unknown): value is Preferences => typeof value === 'object' && value !== null;

function merged(before: Preferences, wanted: Preferences): Preferences {
  const result = { ...before };
  for (const [name, value] of Object.entries(wanted)) {
    const old = before[name];
    result[name] = isRecord(value) ? merged(isRecord(old) ? old : {}, value) : value;
  }
  return result;
}

function parsed(text: string): Preferences {
  try {
    return JSON.parse(text);
  } catch {
    // The browser replaces a broken file by its defaults too.
    return {};
  }
}

/**
 * A browser that was cut off leaves its lock, with the name of the computer. One of another name keeps the browser from
 * its start: the computer has been renamed, or the home folder lies on a server. Should a client really run on the other
 * computer, too, the locks of the profile's databases save them: the later client has none.
 */
function removeForeignLock(folder: string): void {
  const lock = join(folder, 'SingletonLock');
  let holder: string;
  try {
    holder = readlinkSync(lock);
  } catch {
    return;
  }
  if (holder.slice(0, holder.lastIndexOf('-')) !== hostname()) rmSync(lock, { force: true });
}

/** Sets the profile up while no browser uses it. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'), { recursive: true });
  removeForeignLock(folder);
  const before = existsSync(file) ? readFileSync(file, 'utf8') : '{}';
  const after = JSON.stringify(merged(parsed(before), PREFERENCES));
  if (after !== before) writeFileSync(file, after);
}
