/*
 * Draws avatars and shop logos as SVG text from nothing but a name. Avatars take their colours and
 * hair from the name's hash, so the same name gives the same face each time and no picture needs
 * storing. Logos come from a small table, with a letter on grey for other names.
 */
import { escapeMarkup } from '../http/page';
import { hashOf } from './covers';

/** Avatars and shop logos. */

const SKIN = ['#f6cfb0', '#eebd96', '#f9d9c0'];
const HAIR = ['#2d2a32', '#4a3228', '#1f2a44', '#5b3a29'];
const CLOTHES = ['#3f7cac', '#e08e45', '#58a77b', '#c75d6c', '#6f5fb0', '#2f9c95'];
const GROUND = ['#dcecfb', '#fdebd6', '#e1f4e8', '#fbe2e6', '#e9e5f8', '#dcf3f1'];

/**
 * `hash` must not be negative, or the index would miss the list.
 */
const pick = (list: string[], hash: number) => list[hash % list.length]!;

export function drawAvatar(name: string): string {
  const hash = hashOf(name);
  // Each shift takes other bits, so that the features vary apart from each other. A hash of 45
  // gives hair 5 % 4 = 1, ground 1, clothes 0 and skin 0.
  const hair = pick(HAIR, hash >>> 3);
  const long = hash % 2 === 0;
  // Later shapes cover earlier ones: long hair comes before clothes and head, so it hangs behind
  // them, and the fringe comes after the head.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="0 0 200 200">
<rect width="200" height="200" fill="${pick(GROUND, hash >>> 5)}"/>
${long ? `<path d="M50 92a50 50 0 0 1 100 0v58H50z" fill="${hair}"/>` : ''}
<path d="M26 210a74 62 0 0 1 148 0z" fill="${pick(CLOTHES, hash >>> 7)}"/>
<rect x="86" y="118" width="28" height="36" rx="14" fill="${pick(SKIN, hash)}"/>
<circle cx="100" cy="92" r="40" fill="${pick(SKIN, hash)}"/>
<path d="M58 90c0 -62 84 -62 84 0c-12 -4 -22 -14 -28 -26c-12 16 -34 24 -56 26z" fill="${hair}"/>
<g fill="#2b2b33"><circle cx="86" cy="98" r="4"/><circle cx="114" cy="98" r="4"/></g>
<path d="M90 113q10 8 20 0" fill="none" stroke="#b5654f" stroke-width="3" stroke-linecap="round"/></svg>`;
}

const LOGOS: Record<string, [colour: string, sign: string]> = {
  demoshop: ['#2fa36b', '禾'],
  demoent: ['#2456c7', '帆'],
};

export function drawLogo(name: string): string {
  // The sign of an unlisted name can be any character, even "<", which is why it is escaped below.
  const [colour, sign] = LOGOS[name] ?? ['#5b6475', name.slice(0, 1).toUpperCase()];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 96 96">
<rect width="96" height="96" rx="22" fill="${colour}"/>
<text x="48" y="66" font-size="52" font-weight="700" fill="#fff" text-anchor="middle" font-family="system-ui,'PingFang SC','Microsoft YaHei','Noto Sans CJK SC',sans-serif">${escapeMarkup(sign)}</text></svg>`;
}
