export { SvgIcon } from './svgIcon';
export type { IconName } from './iconContext';
export type { Drawing } from './drawing';
