/** The languages for comparing texts, in the order of the choices. */
export const collationLocales: readonly string[] = [
  'af', 'sq', 'am', 'ar', 'hy', 'as', 'az', 'bn', 'be', 'bs', 'bs_Cyrl', 'bg', 'my', 'ca', 'chr', 'zh', 'zh_Hant',
  'hr', 'cs', 'da', 'nl', 'dz', 'en', 'en_US', 'en_US_POSIX', 'eo', 'et', 'ee', 'fo', 'fil', 'fi_FI', 'fr', 'fr_CA',
  'gl', 'ka', 'de', 'de_AT', 'el', 'gu', 'ha', 'haw', 'hi', 'hu', 'is', 'ig', 'smn', 'id', 'ga', 'it', 'ja', 'kl',
  'kn', 'kk', 'km', 'kok', 'ko', 'ky', 'lk', 'lo', 'lv', 'li', 'lt', 'dsb', 'lb', 'mk', 'ms', 'ml', 'mt', 'mr', 'mn',
  'ne', 'se', 'nb', 'nn', 'or', 'om', 'ps', 'fa', 'fa_AF', 'pl', 'pt', 'pa', 'ro', 'ru', 'sr', 'sr_Latn', 'si', 'sk',
  'sl', 'es', 'sw', 'sv', 'ta', 'te', 'th', 'bo', 'to', 'tr', 'uk', 'hsb', 'ur', 'ug', 'vi', 'wae', 'cy', 'yi', 'yo',
  'zu',
];

const search = ['null', 'search'];
const traditional = ['null', 'traditional'];

/**
 * The variants of languages. Hebrew can't be chosen, but a view or an index that was read from a database may use it.
 */
export const collationVariants: Readonly<Record<string, readonly string[]>> = {
  ar: ['null', 'compat'],
  az: ['null', 'az'],
  bn: traditional,
  kn: traditional,
  vi: traditional,
  bs: search,
  ca: search,
  hr: search,
  cs: search,
  gl: search,
  he: search,
  is: search,
  smn: search,
  kl: search,
  se: search,
  nb: search,
  nn: search,
  sr_Latn: search,
  sk: search,
  sv: search,
  tr: search,
  yi: search,
  zh: ['null', 'big5han', 'gb2312han', 'pinyin', 'unihan', 'zhuyin'],
  zh_Hant: ['null', 'stroke'],
  fi_FI: ['null', 'search', 'traditional'],
  es: ['null', 'search', 'traditional'],
  de: ['null', 'search', 'eor', 'phonebook'],
  de_AT: ['null', 'phonebook'],
  ja: ['null', 'unihan'],
  ko: ['null', 'search', 'searchjl', 'unihan'],
  li: ['null', 'phonetic'],
  si: ['null', 'dictionary'],
};
