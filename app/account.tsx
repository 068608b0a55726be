export { AccountScreen as default } from '@/backend/AccountScreen'
