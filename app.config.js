const { existsSync } = require('node:fs')

/** Installed builds that updates no longer reach: src/app-services/updates/retiredBuild.ts tells their players. */
const RETIRED = ['1.0.4']

/** Newer versions over the air. Only code that the certificate vouches for runs. */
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

/** Shared datasheets and lists open in the app; what it opens in the browser itself lies elsewhere on the web service. */
function openedLinks(webService) {
  if (!webService) return []
  const { protocol, hostname: host } = new URL(webService)
  const data = ['/d/', '/l/'].map((pathPrefix) => ({ scheme: protocol.slice(0, -1), host, pathPrefix }))
  return [{ action: 'VIEW', autoVerify: true, category: ['DEFAULT', 'BROWSABLE'], data }]
}

/** What app.json can't say: it depends on the settings of whoever builds. */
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
