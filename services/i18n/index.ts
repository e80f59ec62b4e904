export { $t, $translateIfExist, $translateIfExistWithCheck } from './translator';
