import { useState } from 'react'
import { View } from 'react-native'
import { restartApp } from '@/backend/restart'
import { hasTranslatedUnitNames } from '@/i18n/content'
import { prefetchContentPack } from '@/i18n/contentPack'
import {
  currentLanguage,
  type DataLangPref,
  dataLanguage,
  LANGUAGES,
  type Lang,
  type LangPref,
  tr,
} from '@/i18n/tr'
import {
  dataLanguagePref,
  deviceLanguage,
  englishNamesPref,
  languagePref,
  resolveDataLanguage,
  resolveLanguagePref,
  setDataLanguagePref,
  setEnglishNamesPref,
  setLanguagePref,
} from '@/prefs/language'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { OptionRowBody } from '@/ui/OptionRowBody'
import { Panel } from '@/ui/Panel'
import { SectionLabel } from '@/ui/SectionLabel'
import { Text } from '@/ui/Text'

const ownName = (language: Lang) => LANGUAGES.find((row) => row.code === language)?.name ?? 'English'

/** Languages are installed only at the start, so every choice here restarts the app. */
export function LanguagePanel() {
  useThemeRepaint()
  const [language, setLanguage] = useState(languagePref)
  const [data, setData] = useState(dataLanguagePref)
  const [englishNames, setEnglishNames] = useState(englishNamesPref)
  const [busy, setBusy] = useState(false)
  const translatedNames = hasTranslatedUnitNames()

  async function restartWhen(stored: Promise<boolean>, pack: Lang) {
    setBusy(true)
    await stored
    await prefetchContentPack(pack)
    await restartApp()
    // Only reached if the restart has failed: the choice then applies from the next start on.
    setBusy(false)
  }

  /**
   * The language pack to download before the restart. Even with English game data, a translated app needs one: it lists
   * the texts to leave in English.
   */
  const packFor = (nextData: DataLangPref, nextLanguage: LangPref) => {
    const wanted = resolveDataLanguage(nextData, nextLanguage)
    return wanted === 'en' ? resolveLanguagePref(nextLanguage) : wanted
  }

  function chooseLanguage(choice: LangPref) {
    if (busy || choice === language) return
    setLanguage(choice)
    restartWhen(setLanguagePref(choice), packFor(data, choice))
  }

  function chooseData(choice: DataLangPref) {
    if (busy || choice === data) return
    setData(choice)
    restartWhen(setDataLanguagePref(choice), packFor(choice, language))
  }

  function chooseNames(english: boolean) {
    if (busy || english === englishNames) return
    setEnglishNames(english)
    restartWhen(setEnglishNamesPref(english), dataLanguage())
  }

  return (
    <View style={styles.panels}>
      <Panel title={tr('Language')}>
        <View style={styles.rows}>
          <SectionLabel>{tr('App Language')}</SectionLabel>
          <OptionRowBody
            label={tr('Automatic')}
            sub={tr('Match this device: {language}', { language: ownName(deviceLanguage()) })}
            selected={language === 'auto'}
            onPress={() => chooseLanguage('auto')}
          />
          <LanguageRows chosen={language} onChoose={chooseLanguage} />
        </View>
        <View style={[styles.rows, styles.next]}>
          <SectionLabel>{tr('Game Data Language')}</SectionLabel>
          <OptionRowBody
            label={tr('Same as the App')}
            sub={tr('Datasheets, rules and keywords in {language}', { language: ownName(currentLanguage()) })}
            selected={data === 'same'}
            onPress={() => chooseData('same')}
          />
          <LanguageRows chosen={data} onChoose={chooseData} />
        </View>
      </Panel>
      {translatedNames && (
        <Panel title={tr('Unit Names')}>
          <View style={styles.rows}>
            <OptionRowBody
              label={tr('Translated')}
              sub={tr('Unit and model names in your language')}
              selected={!englishNames}
              onPress={() => chooseNames(false)}
            />
            <OptionRowBody
              label={tr('English')}
              sub={tr(
                'Unit and model names stay in English. Rules and everything else stay in your language.',
              )}
              selected={englishNames}
              onPress={() => chooseNames(true)}
            />
          </View>
        </Panel>
      )}
      <Text variant="caption" tone="muted" style={styles.note}>
        {busy
          ? tr('Getting the language ready…')
          : translatedNames
            ? tr('Changing the language or the unit names restarts the app.')
            : tr('Changing the language restarts the app.')}
      </Text>
    </View>
  )
}

const LanguageRows = ({ chosen, onChoose }: { chosen: string; onChoose: (language: Lang) => void }) =>
  LANGUAGES.map(({ code, name, english }) => (
    <OptionRowBody
      key={code}
      label={name}
      sub={tr(english)}
      selected={code === chosen}
      onPress={() => onChoose(code)}
    />
  ))

const styles = themedSheet(() => ({
  panels: { gap: Spacing.three },
  rows: { gap: Spacing.two },
  next: { marginTop: Spacing.four },
  note: { textAlign: 'center' },
}))
