export { LogGameScreen as default } from '@/w40k/screens/logGame/LogGameScreen'
