export { AuthCallbackScreen as default } from '@/backend/AuthCallbackScreen'
