/** How plain JSON carries the values that only a document database knows: a text that begins with its kind. */
export const markers = {
  objectId: '$__oid_',
  date: '$__date_',
  timestamp: '$__tmstmp_',
  regexp: '$__rgxp_',
  binary: '$__bindata_',
  jsScope: '$__jswscope_',
  js: '$__js_',
  minKey: '$__minKey_',
  maxKey: '$__maxKey_',
  integer32: '$__int32_',
  integer64: '$__int64_',
  double: '$__double_',
  decimal128: '$__dec128_',
} as const;

export type MarkerKind = keyof typeof markers;
