import type { AreaFactory } from './contract';

/** Everything the server is made of; a new hub or area is one more line here. */

export const HUBS: AreaFactory[] = [];

export const AREAS: AreaFactory[] = [];
