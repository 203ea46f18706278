import { strFromU8 } from 'fflate';
import { unpack } from './package';

const SLIDES = /^(ppt\/slides\/[^/]+|content)\.xml$/;
/** As PowerPoint and LibreOffice name them. */
const MEDIA = /<a:(audio|video|wavAudio|quickTime)File\b|application\/vnd\.sun\.star\.media/;

/** Whether films or sounds stand in the slides: pages are pictures and lack them. */
export async function holdsMedia(presentation: Uint8Array): Promise<boolean> {
  const slides = await unpack(presentation, (name) => SLIDES.test(name));
  return Object.values(slides).some((slide) => MEDIA.test(strFromU8(slide)));
}
