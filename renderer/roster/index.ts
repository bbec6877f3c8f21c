export { StudentProfile } from './profile/student-profile';
