/**
 * Holds no texts: this area's English table is an empty object.
 */
export default {};
