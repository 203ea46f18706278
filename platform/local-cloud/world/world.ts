/** All data of the local platform. */
export interface World {
  /** Milliseconds since 1970; tests may move it. */
  now(): number;
}
