export { RulesPrimaryScreen as default } from '@/w40k/screens/rules/RulesPrimaryScreen'
