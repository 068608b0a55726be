const { existsSync } = require('node:fs')

/**
 * Versions whose installed builds get no more updates. The app tells their players how to get a newer one
 * (`retiredBuild.ts`).
 */
const RETIRED = ['1.0.4']

/** Configures updates over the air. The app only runs updates that are signed with the certificate. */
function updates({ UPDATES_URL: url, UPDATES_CERTIFICATE: certificate }) {
  if (!url) return { enabled: false }
  if (!certificate || !existsSync(certificate))
    throw new Error(
      'UPDATES_URL needs UPDATES_CERTIFICATE, the file of the certificate that signs the updates.',
    )
  return {
    url,
    codeSigningCertificate: certificate,
    codeSigningMetadata: { keyid: 'main', alg: 'rsa-v1_5-sha256' },
  }
}

/**
 * Makes Android open links to shared datasheets and lists in the app. Pages that the app itself opens in the browser
 * have other paths.
 */
function openedLinks(webService) {
  if (!webService) return []
  const { protocol, hostname: host } = new URL(webService)
  const data = ['/d/', '/l/'].map((pathPrefix) => ({ scheme: protocol.slice(0, -1), host, pathPrefix }))
  return [{ action: 'VIEW', autoVerify: true, category: ['DEFAULT', 'BROWSABLE'], data }]
}

/** Adds to app.json whatever depends on the environment variables of the build. */
module.exports = ({ config }) => {
  if (RETIRED.includes(config.version))
    throw new Error(`Version ${config.version} is retired: its players would be told to install another one.`)
  const purchasesKey = process.env.PURCHASES_KEY?.trim()
  return {
    ...config,
    android: { ...config.android, intentFilters: openedLinks(process.env.EXPO_PUBLIC_WEB_SERVICE) },
    runtimeVersion: config.version,
    updates: updates(process.env),
    ...(purchasesKey && { extra: { ...config.extra, purchasesKey } }),
  }
}
