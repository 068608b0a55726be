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

/** What app.json can't say: it depends on the settings of whoever builds. */
module.exports = ({ config }) => {
  if (RETIRED.includes(config.version))
    throw new Error(`Version ${config.version} is retired: its players would be told to install another one.`)
  const purchasesKey = process.env.PURCHASES_KEY?.trim()
  return {
    ...config,
    runtimeVersion: config.version,
    updates: updates(process.env),
    ...(purchasesKey && { extra: { ...config.extra, purchasesKey } }),
  }
}
