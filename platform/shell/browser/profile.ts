import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Disables the browser's prompts: translation, password saving, session restore. */
const PREFERENCES = {
  // The browser's notice of a finished download hangs over the window's edge as a white box.
  download_bubble: { partial_view_enabled: false },
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  profile: { password_manager_enabled: false, exit_type: 'Normal' },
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

/** Sets the profile up while no browser uses it. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'), { recursive: true });
  const before = existsSync(file) ? readFileSync(file, 'utf8') : '{}';
  const after = JSON.stringify(merged(parsed(before), PREFERENCES));
  if (after !== before) writeFileSync(file, after);
}
