export { CoreRulesIndexScreen as default } from '@/w40k/screens/rules/CoreRulesIndexScreen'
