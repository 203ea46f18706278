/** The whiteboard's names of its tools. */
export const BoardTools = {
  pen: 1,
  eraser: 2,
  laser: 3,
  line: 4,
  oval: 5,
  rectangle: 6,
  select: 9,
  clickAndSelect: 10,
  text: 11,
  zoom: 12,
} as const;
