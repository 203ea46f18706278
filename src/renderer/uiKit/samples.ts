/*
 * Finds the samples at build time and groups them by their first folder; the code of a sample
 * loads only when its `LoadSample` is called.
 */
import type { Component } from 'vue';

type LoadSample = () => Promise<Component>;

/** Every `*.kit.vue` of the client, by its path below the pages: "entrance/lessons/people/teacher-list.kit.vue". */
const samples = Object.entries(import.meta.glob<Component>('../**/*.kit.vue', { import: 'default' })).map(
  ([path, load]): [string, LoadSample] => [
    path.startsWith('../') ? path.slice(3) : path.replace('./', 'uiKit/'),
    load,
  ],
);

/**
 * "entrance/lessons/people/teacher-list.kit.vue" lies in the area "entrance".
 */
const areaOf = (path: string) => path.slice(0, path.indexOf('/'));

export const areaNames = [...new Set(samples.map(([path]) => areaOf(path)))];

export const samplesOf = (area: string): Record<string, LoadSample> =>
  Object.fromEntries(samples.filter(([path]) => areaOf(path) === area));
