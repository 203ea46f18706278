import { HttpClient } from '@foundation/http';

const entranceHttp = new HttpClient('entrance', { isGray: true });

/** One method a platform command: names the path and the wire fields, and knows nothing else. */
export class Model {
  protected readonly http = entranceHttp;
}
