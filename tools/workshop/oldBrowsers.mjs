/**
 * The message for old browsers, in all languages of the app: the app's own translations are in code that such a browser
 * can't read.
 */
const TOO_OLD = {
  en: 'This browser is too old for Quorvel, which needs Safari 16.4, Chrome 97, Firefox 104 or a newer one. Update it; on an iPhone or iPad, update the system to iOS 16.4 or newer.',
  de: 'Dieser Browser ist zu alt für Quorvel. Nötig ist Safari 16.4, Chrome 97, Firefox 104 oder ein neuerer. Aktualisiere ihn; auf iPhone und iPad aktualisiere das System auf iOS 16.4 oder neuer.',
  fr: 'Ce navigateur est trop ancien pour Quorvel, qui demande Safari 16.4, Chrome 97, Firefox 104 ou plus récent. Mettez-le à jour ; sur iPhone ou iPad, mettez à jour le système vers iOS 16.4 ou plus récent.',
  es: 'Este navegador es demasiado antiguo para Quorvel, que necesita Safari 16.4, Chrome 97, Firefox 104 o uno más nuevo. Actualízalo; en un iPhone o iPad, actualiza el sistema a iOS 16.4 o posterior.',
  it: 'Questo browser è troppo vecchio per Quorvel, che richiede Safari 16.4, Chrome 97, Firefox 104 o uno più recente. Aggiornalo; su iPhone o iPad, aggiorna il sistema a iOS 16.4 o successivo.',
  pl: 'Ta przeglądarka jest za stara dla Quorvel, który wymaga Safari 16.4, Chrome 97, Firefox 104 lub nowszej. Zaktualizuj ją; na iPhonie lub iPadzie zaktualizuj system do iOS 16.4 lub nowszego.',
}

/**
 * Shows a message in browsers that are too old for the app, instead of an endless spinner. This script must only use
 * what old browsers know.
 */
export const OLD_BROWSERS = `<script>
    try {
      new RegExp('(?<!a)b')
      if (!Object.hasOwn || ![].findLast) throw 0
    } catch (error) {
      var texts = ${JSON.stringify(TOO_OLD)}
      document.write(
        '<style>body::before, body::after { display: none }</style>' +
        '<p style="margin: 35vh 24px; font: 16px/1.5 sans-serif; text-align: center; color: #8fa3b8">' +
        (texts[navigator.language.slice(0, 2)] || texts.en) + '</p>'
      )
      window.stop()
    }
  </script>`
