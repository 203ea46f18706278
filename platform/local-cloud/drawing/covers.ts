/** Cover pictures of courses and lives: one palette and motif a subject, varied by name. */

const WIDTH = 640;
const HEIGHT = 360;

interface Subject {
  /**
   * Colours of the background gradient, from its start to its end.
   */
  from: string;
  to: string;
  /** Drawn in white around (0, 0), about 240 wide and high. */
  motif: string;
}

/**
 * Goes on a group, whose shapes inherit it; a shape can still set its own, as the yellow stroke in
 * `code` does.
 */
const line = 'fill="none" stroke="#fff" stroke-width="5" stroke-linecap="round" stroke-linejoin="round"';

/**
 * Keys are the part of a cover's name before the first hyphen. `training` must stay, because
 * unknown subjects fall back to it. Motifs go into the picture as they stand, so each has to be
 * well-formed SVG with its groups closed.
 */
const SUBJECTS: Record<string, Subject> = {
  math: {
    from: '#2b6cf6',
    to: '#6a5cf0',
    motif: `<g ${line}><path d="M-110 80H110M-80 110V-110" stroke-opacity=".5"/><path d="M-100 100C-40 -160 30 -60 100 -96"/>
<path d="M-20 80L40 -4L100 80Z" stroke-opacity=".8"/></g><circle cx="40" cy="-4" r="8" fill="#ffd166"/>`,
  },
  english: {
    from: '#0fa3a3',
    to: '#2f7fe0',
    motif: `<g fill="#fff"><path d="M-110 -90h130a18 18 0 0 1 18 18v64a18 18 0 0 1 -18 18h-80l-34 30v-30h-16a18 18 0 0 1 -18 -18v-64a18 18 0 0 1 18 -18z" fill-opacity=".9"/>
<path d="M10 34h92a16 16 0 0 1 16 16v46a16 16 0 0 1 -16 16h-8v24l-28 -24h-56a16 16 0 0 1 -16 -16v-46a16 16 0 0 1 16 -16z" fill-opacity=".45"/></g>
<text x="-46" y="-22" font-size="58" font-weight="700" fill="#1481b8" text-anchor="middle">Aa</text>`,
  },
  physics: {
    from: '#23395d',
    to: '#3f7cac',
    motif: `<g ${line}><ellipse rx="112" ry="42" stroke-opacity=".55"/><ellipse rx="112" ry="42" transform="rotate(60)" stroke-opacity=".75"/>
<ellipse rx="112" ry="42" transform="rotate(120)"/></g><circle r="16" fill="#ffd166"/><circle cx="112" r="9" fill="#fff"/><circle cx="-56" cy="-97" r="9" fill="#fff"/>`,
  },
  chinese: {
    from: '#b5533c',
    to: '#e29a5b',
    motif: `<circle cx="54" cy="-58" r="40" fill="#fff" fill-opacity=".85"/>
<path d="M-124 100L-50 -20L-8 44L40 -10L124 100Z" fill="#fff" fill-opacity=".45"/><path d="M-124 100L-70 30L-20 74L30 40L124 100Z" fill="#fff" fill-opacity=".75"/>`,
  },
  code: {
    from: '#47318f',
    to: '#b04fc4',
    motif: `<g ${line}><path d="M-66 -64L-118 0L-66 64M66 -64L118 0L66 64"/><path d="M22 -88L-22 88" stroke="#ffd166"/></g>`,
  },
  training: {
    from: '#17795e',
    to: '#58b368',
    motif: `<g fill="#fff"><circle cx="-70" cy="-20" r="24" fill-opacity=".55"/><path d="M-114 76a44 44 0 0 1 88 0z" fill-opacity=".55"/>
<circle cx="70" cy="-20" r="24" fill-opacity=".55"/><path d="M26 76a44 44 0 0 1 88 0z" fill-opacity=".55"/>
<circle cy="-50" r="32"/><path d="M-58 76a58 58 0 0 1 116 0z"/></g>`,
  },
  science: {
    from: '#0d6e8a',
    to: '#35b6a8',
    motif: `<path d="M-62 40Q-20 20 20 42T66 40L92 88Q98 108 74 108H-74Q-98 108 -92 88Z" fill="#ffd166" fill-opacity=".9"/>
<g ${line}><path d="M-30 -108H30M-20 -108V-36L-92 88Q-98 108 -74 108H74Q98 108 92 88L20 -36V-108"/></g>
<g fill="#fff"><circle cx="-22" cy="70" r="8"/><circle cx="18" cy="84" r="5"/><circle cx="34" cy="62" r="10" fill-opacity=".7"/></g>`,
  },
  art: {
    from: '#d2557a',
    to: '#f0a35e',
    motif: `<path d="M0 -104C70 -104 116 -60 116 -6C116 34 84 40 58 38C30 36 22 56 34 76C44 96 24 106 0 106C-66 106 -112 56 -112 0C-112 -58 -66 -104 0 -104Z" fill="#fff" fill-opacity=".9"/>
<circle cx="-56" cy="-34" r="18" fill="#3f7cac"/><circle cx="-4" cy="-64" r="18" fill="#e05263"/><circle cx="52" cy="-38" r="18" fill="#ffca3a"/><circle cx="-60" cy="28" r="18" fill="#4caf7a"/>`,
  },
};

/**
 * FNV-1a with 32 bits, fed with whole code points instead of bytes. The avatars use it too, so a
 * change here gives covers and avatars another look.
 */
export function hashOf(text: string): number {
  let hash = 2166136261;
  // `Math.imul` keeps the low 32 bits exactly, where a plain product could pass 2^53 and lose
  // them. Its result is signed; `>>> 0` makes it unsigned, so that remainders taken from it are
  // never negative.
  for (const character of text) hash = Math.imul(hash ^ character.codePointAt(0)!, 16777619) >>> 0;
  return hash;
}

/** `name` is "<subject>-<variant>". */
export function drawCover(name: string): string {
  const subject = SUBJECTS[name.split('-')[0]!] ?? SUBJECTS.training!;
  // One hash sets angle, place and tilt through different remainders. A hash of 100 gives an angle
  // of 40, x = 400 + 2 * 14 = 428 and a tilt of 1 - 4 = -3 degrees.
  const hash = hashOf(name);
  const angle = hash % 60;
  // Between 400 and 484, right of the middle. A motif 240 wide, scaled by 1.12, reaches about 134
  // to each side, so even at 484 it ends near 618, within the width of 640.
  const x = 400 + (hash % 7) * 14;
  const circles = [0, 1, 2].map((index) => {
    // The index goes into the hashed text, so each circle gets a place and size of its own that
    // stay the same for the name.
    const seed = hashOf(`${name}${index}`);
    return `<circle cx="${seed % WIDTH}" cy="${(seed >> 8) % HEIGHT}" r="${60 + (seed % 110)}" fill="#fff" fill-opacity=".07"/>`;
  });
  // Painted in this order: gradient, faint circles, motif on top. The transforms apply from right
  // to left: the motif is tilted and scaled around its own (0, 0) and only then moved, so tilting
  // doesn't shift its centre. The id `sky` is the same in all covers, so several of them inline in
  // one page would clash.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}" viewBox="0 0 ${WIDTH} ${HEIGHT}" font-family="system-ui,sans-serif">
<linearGradient id="sky" gradientTransform="rotate(${angle})"><stop stop-color="${subject.from}"/><stop offset="1" stop-color="${subject.to}"/></linearGradient>
<rect width="${WIDTH}" height="${HEIGHT}" fill="url(#sky)"/>${circles.join('')}
<g transform="translate(${x} 180) scale(1.12) rotate(${(hash % 9) - 4})">${subject.motif}</g></svg>`;
}
