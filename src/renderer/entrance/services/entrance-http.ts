import { HttpClient } from '@foundation/http';

/** The entrance's part of the platform. */
export const entranceHttp = new HttpClient('entrance', { isGray: true });
