/** A build that takes no tips has no code for purchases in it. */
const withoutPurchases = { 'react-native-purchases': { platforms: { android: null, ios: null } } }

module.exports = { dependencies: process.env.PURCHASES_KEY ? {} : withoutPurchases }
