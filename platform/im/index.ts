/*
 * Builds the platform's own client behind the contract's factory type and re-exports the contract.
 */
import { PlatformImClient } from './client';
import type { ImClientFactory } from './contract';

export * from './contract';

export const createImClient: ImClientFactory = (options) => new PlatformImClient(options);
