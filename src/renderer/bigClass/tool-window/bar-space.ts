/** The bars at both sides of the board take so much of the room: no video and no tool stands over them. */
export const BAR_SPACE_PX = 68;
