/** Sign-ins of a class and of a live: who was there, and when. */

export { default as SignedStudents } from './SignedStudents.vue';
export { default as SignInTable } from './SignInTable.vue';
