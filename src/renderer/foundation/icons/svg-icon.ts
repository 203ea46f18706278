import { h, type FunctionalComponent } from 'vue';
import type { Drawing } from './drawing';
import { IconContext, type IconName } from './icon-context';

interface SvgIconProps {
  /** A name of the icon table; a final "x" is ignored. An unknown name shows nothing. */
  name?: IconName | (string & {});
  /** Instead of a name: any drawing, such as one of the icon package. */
  drawing?: Drawing;
}

const symbols: Record<string, Drawing> = IconContext;

function drawingOf(name: string): Drawing {
  const known = name.replace(/x$/, '');
  return Object.hasOwn(symbols, known) ? symbols[known]! : [];
}

/** A symbol as large as the text around it and in its colour, unless the page's style says otherwise. */
export const SvgIcon: FunctionalComponent<SvgIconProps> = ({ name = '', drawing }) =>
  h(
    'svg',
    { class: 'svg-icon', viewBox: '0 0 24 24', 'aria-hidden': 'true' },
    (drawing ?? drawingOf(name)).map(([tag, attributes]) => h(tag, attributes)),
  );

SvgIcon.props = { name: String, drawing: Array };
