/**
 * Adds no texts: this area's Chinese table is an empty object.
 */
export default {};
