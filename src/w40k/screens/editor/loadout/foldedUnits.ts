/** Datasheets with many models that are equipped one by one. Their choices start collapsed. */
export const FOLDED_INSTANCE_UNITS: ReadonlySet<string> = new Set(
  (
    'aquilon-custodians attack-bike-squad broadside-battlesuits bullgryn-squad cadian-heavy-weapons-squad ' +
    'canoptek-wraiths catachan-heavy-weapons-squad centurion-assault-squad centurion-devastator-squad chosen ' +
    'crisis-battlesuits crisis-fireknife-battlesuits crisis-starscythe-battlesuits crisis-sunforge-battlesuits ' +
    'death-company-marines-with-bolt-rifles death-company-marines-with-boltguns ' +
    'death-company-marines-with-boltguns-and-jump-packs death-company-marines-with-jump-packs ' +
    'deathwing-command-squad deffkoptas-with-big-shootas grot-tanks hive-guard ' +
    'ironkin-steeljacks-with-melee-weapons ironstrider-ballistarii kastelan-robots kataphron-breachers ' +
    'kataphron-destroyers krootox-riders lokhust-heavy-destroyers meganobz nobz-on-warbikes paragon-warsuits ' +
    'piranhas retributor-squad sanguinary-guard sekhetar-robots skyweavers sword-brethren-squad ' +
    'tarantula-battery tarantula-sentry-battery termagants tomb-blades tyranid-warriors-with-ranged-bio-weapons ' +
    'tyrant-guard warlock-conclave windriders wolf-guard wolf-scouts'
  ).split(' '),
)

/**
 * A plain number that is independent of the set above: neither refers to the other here, so a
 * caller that needs both conditions has to combine them itself, and changing one leaves the other
 * as it is.
 */
export const FOLD_INSTANCES_FROM = 3
