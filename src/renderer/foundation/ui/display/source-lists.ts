import type { ScreenSource } from '@platform/av-engine';

/** The client's own windows show nothing that a class needs. */
const OWN_WINDOWS = ['Brinvo助手', 'Velmora'];

const DESKTOP = 1;

export const desktopsOf = (sources: readonly ScreenSource[]) =>
  sources.filter(({ type }) => type === DESKTOP);

/** The one that was shared last stands first. */
export function windowsOf(sources: readonly ScreenSource[], lastId = ''): ScreenSource[] {
  return sources
    .filter(({ type, isMinimizeWindow }) => type !== DESKTOP && !isMinimizeWindow)
    .filter(({ sourceName }) => !OWN_WINDOWS.some((name) => sourceName.includes(name)))
    .toSorted((one, other) => Number(other.sourceId === lastId) - Number(one.sourceId === lastId));
}
