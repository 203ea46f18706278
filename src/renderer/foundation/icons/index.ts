export { SvgIcon } from './svg-icon';
export type { IconName } from './icon-context';
export type { Drawing } from './drawing';
