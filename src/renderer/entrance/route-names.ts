/**
 * Route names shared by the router and the code that navigates.
 */
export const LOGIN = 'login';
export const CLASS_LIST = 'classList';
