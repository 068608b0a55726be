export { RulesHubScreen as default } from '@/w40k/screens/rules/RulesHubScreen'
