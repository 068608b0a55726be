/*
 * Builds the style sheet of a printed reference as one string. The options choose a set of colour
 * variables and one of three layouts; the shared rules refer to colours mainly through those
 * variables, so a layout needs no themed and plain variants. The parts are joined in a fixed
 * order: fonts, reset, variables, page and body, shared rules, layout, extra styles. That order
 * matters, because layouts work by repeating selectors of the shared rules with other values.
 */
import { hexToRgba } from '@/theme/colour'
import type { ReferenceLayoutId, ReferenceOptions } from './referenceLayouts'

/**
 * Fonts of the device, which need no embedding. They are the whole font list of a plain document,
 * and the fallback behind the embedded font in a themed one.
 */
const DEVICE_FONTS = "-apple-system, 'Segoe UI', Roboto, 'Helvetica Neue', Arial, sans-serif"

/**
 * Used for both the page's background and its margin boxes. The two must stay the same colour, or
 * a themed page would show a frame around its contents.
 */
const DARK = '#06090E'

/** A page's background ends at its margins, so dark margins are painted as separate boxes without gaps. */
const DARK_MARGINS = ['top-left-corner', 'top-center', 'top-right-corner', 'right-middle']
  .concat('bottom-right-corner', 'bottom-center', 'bottom-left-corner', 'left-middle')
  .map((place) => `@${place} { content: ''; background: ${DARK}; margin: -2px; }`)
  .join(' ')

/**
 * Defines the same variable names in both branches, since a `var()` without a value would make its
 * declaration invalid. The plain branch ignores the faction's accents and uses near-black for
 * both. `--bg` must stay opaque: the cards layout also draws the gaps between its boxes of numbers
 * with it, as 3px borders over the `--band` background.
 */
const colours = ({ themed, accent, accentBright }: ReferenceOptions): string =>
  themed
    ? `--ink: #EAF0F8; --bg: ${DARK}; --muted: #9FB4CE; --line: ${hexToRgba('#9FC2E8', 0.22)};
      --band: ${hexToRgba('#9FC2E8', 0.07)}; --accent: ${accent}; --accent-ink: ${accentBright}; --page: 0;`
    : `--ink: #111; --bg: #fff; --muted: #555; --line: #c8c8c8;
      --band: #f1f1f1; --accent: #111; --accent-ink: #111; --page: 12mm;`

/**
 * Rules that all layouts share. By default `.sheets` and `.rules` each begin a new page, and
 * single sheets, rows and panels are kept whole. A layout that should flow on has to cancel these
 * breaks itself. Class names are the link to the markup, so renaming one here also means renaming
 * it there and in the layouts below.
 */
const BASE = `
h2 { font-size: 13pt; letter-spacing: 1.4px; border-bottom: 2px solid var(--accent); padding-bottom: 3px;
  margin: 12px 0 8px; break-after: avoid; }
h3 { font-size: 9.5pt; letter-spacing: 1px; color: var(--muted); margin: 10px 0 4px; break-after: avoid; }
p + p { margin-top: 3px; }
sup { font-size: 6pt; line-height: 0; }
.head { border-bottom: 2px solid var(--accent); padding-bottom: 6px; }
.rname { font-size: 17pt; font-weight: 700; line-height: 1.1; overflow-wrap: anywhere; }
.rmeta { font-size: 8.4pt; color: var(--muted); margin-top: 3px; }

.lsec { break-inside: avoid; }
.lsec h3 { display: flex; justify-content: space-between; border-bottom: 1px solid var(--line); }
.lrow { display: grid; grid-template-columns: 1fr auto; column-gap: 10px; padding: 2px 0; break-inside: avoid; }
.nest { margin-left: 6px; padding-left: 8px; border-left: 2px solid var(--line); }
.fam { margin: 4px 0; }
.ln { font-weight: 600; }
.lp { text-align: right; font-variant-numeric: tabular-nums; }
.lt, .lg, .lnick { grid-column: 1 / -1; overflow-wrap: anywhere; }
.lt { font-size: 8pt; font-weight: 600; color: var(--muted); }
.lg { font-size: 8pt; color: var(--muted); }
.lnick { font-size: 8.4pt; font-style: italic; color: var(--accent-ink); }

.sheets, .rules { break-before: page; }
.sheet { break-inside: avoid; border: 1px solid var(--line); border-radius: 3px; padding: 7px 9px;
  margin-bottom: 8px; }
.shead { display: flex; justify-content: space-between; align-items: baseline; gap: 10px;
  border-bottom: 1px solid var(--accent); padding-bottom: 3px; margin-bottom: 4px; break-after: avoid; }
.sname { font-size: 11.5pt; font-weight: 700; color: var(--accent-ink); }
.spts { font-size: 9pt; color: var(--muted); white-space: nowrap; }
.mhead { display: flex; flex-wrap: wrap; align-items: baseline; gap: 0 8px; border-top: 1px solid var(--line);
  padding-top: 4px; margin-top: 6px; break-after: avoid; }
.shead + .mhead { border-top: 0; padding-top: 0; margin-top: 0; }
.mname { font-weight: 700; }
.snick, .mnick, .smodels { overflow-wrap: anywhere; }
.snick { font-size: 9pt; font-style: italic; color: var(--accent-ink); }
.mnick { font-size: 8.4pt; font-style: italic; color: var(--muted); }
.smodels { font-size: 8.2pt; color: var(--muted); }
.mrole, .mpts { font-size: 7.6pt; text-transform: uppercase; letter-spacing: 0.6px; color: var(--muted); }
.missing { font-style: italic; color: var(--muted); }

table { width: 100%; border-collapse: collapse; margin: 3px 0; }
tr { break-inside: avoid; }
tbody tr:not(:last-child) { border-bottom: 1px solid var(--line); }
td { padding: 2px 0; vertical-align: top; }
th { font-size: 7.4pt; font-weight: 600; color: var(--muted); text-align: center; }
.model, .wname { text-align: left; }
.num { width: 7.5%; text-align: center; font-variant-numeric: tabular-nums; white-space: nowrap; }
.buff { font-weight: 700; }
.x { font-size: 8.2pt; color: var(--muted); }
.wkw { line-height: 1.2; }
.wkw span { font-size: 7.2pt; color: var(--accent-ink); display: inline-block; }
.note { font-size: 7.4pt; color: var(--muted); }

.panel { break-inside: avoid; margin-top: 6px; }
.ph { font-size: 7.6pt; letter-spacing: 1px; color: var(--muted); border-bottom: 1px solid var(--line);
  margin-bottom: 3px; break-after: avoid; }
.row { display: grid; grid-template-columns: minmax(90px, max-content) minmax(50%, 1fr); column-gap: 8px;
  padding: 1px 0; }
.rn { font-weight: 600; }
.rt { color: var(--muted); }
.ab { break-inside: avoid; margin-bottom: 4px; }
.an { font-weight: 700; }
.tag { font-size: 7.2pt; font-weight: 600; text-transform: uppercase; letter-spacing: 0.5px;
  color: var(--muted); }
/* Keep the keywords of a card from ending up alone on the next page if the card is a little too long. */
.kw { break-before: avoid; }
.kws { display: flex; flex-wrap: wrap; gap: 3px; }
.k { font-size: 7.6pt; border: 1px solid var(--line); border-radius: 2px; padding: 0 4px; }
.k em { font-style: normal; color: var(--muted); }

.strats { display: grid; grid-template-columns: 1fr 1fr; gap: 6px; }
.strat { break-inside: avoid; border: 1px solid var(--line); border-radius: 3px; padding: 5px 7px; }
.strat p { font-size: 8.2pt; }
.sh { display: flex; justify-content: space-between; align-items: baseline; gap: 8px; }
.sn { font-weight: 700; color: var(--accent-ink); }
.sc { font-size: 8.2pt; white-space: nowrap; }
.sm { font-size: 7.4pt; text-transform: uppercase; letter-spacing: 0.5px; color: var(--muted); }
`

/**
 * No page breaks between sections, and two columns in each card. Headings need 30 mm of free space below them, so that
 * none ends a page.
 */
const COMPACT = `
body { font-size: 7.6pt; line-height: 1.22; }
h2 { margin: 8px 0 5px; }
.sheets, .rules { break-before: auto; }
.list, .rules { columns: 2; column-gap: 5mm; }
.list h2, .rules h2 { column-span: all; break-inside: avoid; }
.list h2::after, .rules h2::after { content: ''; display: block; height: 30mm; margin-bottom: -30mm; }
/* Let a long army rule continue on the next page. Kept whole, it would move there and leave its heading behind. */
.rules .ab { break-inside: auto; }
.rules .an { break-after: avoid; }
.sheet { columns: 2; column-gap: 5mm; padding: 3px 6px; margin-bottom: 4px; }
.shead, .snick { column-span: all; }
.shead { margin-bottom: 2px; padding-bottom: 1px; }
table { margin: 1px 0; }
td { padding: 1px 0; }
.panel { margin-top: 3px; break-inside: auto; }
.wkw { display: inline; margin-left: 4px; }
.ph { margin-bottom: 1px; }
.ab { margin-bottom: 1px; }
p + p { margin-top: 1px; }
.kws { gap: 0 6px; }
.k { border: 0; padding: 0; font-size: 7pt; }
.strats { display: block; }
.strat { margin-bottom: 3px; padding: 2px 5px; }
.strat p { font-size: 7.4pt; }
`

/**
 * Each unit begins a new page. Its keywords are an inline block: otherwise, a page could end right after their heading.
 */
const CARDS = `
.sheet { border: 0; padding: 0; margin: 0; }
.sheet + .sheet { break-before: page; }
.shead { border-bottom-width: 3px; padding-bottom: 5px; margin-bottom: 8px; }
.sname { font-size: 18pt; line-height: 1.15; }
.spts { font-size: 12pt; }
.model { vertical-align: middle; font-weight: 600; }
td.model ~ .num { font-size: 15pt; font-weight: 700; border: 3px solid var(--bg); background: var(--band);
  outline: 1px solid var(--line); outline-offset: -3px; padding: 2px 0; width: 9%; }
th.wname { background: var(--band); padding: 3px 5px; color: var(--ink); }
th.wname ~ .num { background: var(--band); }
td.wname { padding-left: 5px; }
.ph { background: var(--band); border: 0; padding: 2px 5px; color: var(--ink); font-weight: 600;
  column-span: all; }
.panel { margin-top: 7px; }
.panel:has(.ab) { columns: 2; column-gap: 6mm; }
.kw { display: inline-block; width: 100%; vertical-align: top; }
.wkw { display: inline; margin-left: 6px; }
`

/**
 * Sets the whole body in two columns, unlike the compact layout, which splits single sections and
 * cards. Only `.head` spans both columns. The page breaks before `.sheets` and `.rules` are
 * cancelled, as they would interrupt the flow. Columns are narrow, so cards lose their side
 * borders and padding, stratagem boxes are stacked instead of paired, and number cells get a
 * larger share of the width, 8.5% instead of 7.5%.
 */
const COLUMNS = `
body { columns: 2; column-gap: 7mm; font-size: 7.8pt; line-height: 1.28; }
.head { column-span: all; margin-bottom: 8px; }
.sheets, .rules { break-before: auto; }
h2 { font-size: 11pt; }
.sheet { border: 0; border-bottom: 1px solid var(--line); border-radius: 0; padding: 0 0 6px; }
.sname { font-size: 10pt; }
.num { width: 8.5%; }
.row { grid-template-columns: minmax(60px, 38%) 1fr; }
.strats { display: block; }
.strat { border: 0; border-bottom: 1px solid var(--line); border-radius: 0; padding: 3px 0; }
.strat p { font-size: 7.6pt; }
`

/**
 * The `Record` type demands an entry for each layout id, so a layout added to `REFERENCE_LAYOUTS`
 * doesn't compile until it has styles here. Each entry only holds differences from `BASE`. The
 * cards, for example, keep the page break before `.sheets` and add one between neighbouring
 * sheets: three short sheets in a row begin three pages, while the other two layouts let them
 * follow one another.
 */
const LAYOUTS: Record<ReferenceLayoutId, string> = { compact: COMPACT, cards: CARDS, columns: COLUMNS }

const layoutCss = (layout: ReferenceLayoutId): string => LAYOUTS[layout]

/** The style sheet of a printed reference. `extra` comes last, so it overrides the rest. */
export function referenceCss(options: ReferenceOptions, extra = ''): string {
  // Without a layout the reference is compact, and without font rules a themed one falls back to
  // the device's fonts.
  const { themed, fontCss = '', layout = 'compact' } = options
  // Fonts are left out of a plain document even if they are passed in, which keeps it small.
  // `print-color-adjust: exact` is needed because browsers may otherwise drop backgrounds when
  // printing. The `font` shorthand on `body` has to precede the layout, as it would reset the
  // layout's own size and line height. Being last wins only between equally specific selectors: a
  // plain `.num` width in `extra` replaces the 7.5% of `BASE`, but not the 9% that cards set
  // through `td.model ~ .num`.
  return `${themed ? fontCss : ''}
* { margin: 0; padding: 0; box-sizing: border-box; -webkit-print-color-adjust: exact;
  print-color-adjust: exact; }
:root { ${colours(options)} }
@page { margin: ${themed ? 10 : 12}mm; ${themed ? DARK_MARGINS : ''} }
/* Use exact letter widths. Rounded to whole pixels, as on some screens, small words would run into one another. */
html, body { background: var(--bg); color: var(--ink); text-rendering: geometricPrecision; }
body { font: 9.2pt/1.34 ${themed ? "'Chakra Petch', " : ''}${DEVICE_FONTS}; }
${BASE}${layoutCss(layout)}${extra}`
}
