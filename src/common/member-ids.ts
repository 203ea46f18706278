/** By the id that a class gives its members. */
export const isStudentId = (userId: string): boolean => userId.includes('lu_');
