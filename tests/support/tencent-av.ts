export { createTencentAvPlatform } from '@platform/av-engine/tencent';
export { default as Sdk } from 'trtc-sdk-v5';
