/*
 * Sets up one platform for all members, with a new engine for each.
 */
import { createTencentAvPlatform } from '@platform/av-engine/tencent';
import { AvMember } from './av-member';

export { default as Sdk } from 'trtc-sdk-v5';

export const platform = createTencentAvPlatform({});
export const createMember = () => new AvMember(platform.createEngine());
