import { HttpClient } from './http-client';

/** Commands of the big class and what belongs to a lesson. */
export const BigClassHttp = new HttpClient('bigClass');

/** Gateway for live streams. */
export const LiveStreamHttp = new HttpClient('liveStream', { isGray: true });
