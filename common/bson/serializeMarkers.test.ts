/*
 * Checks in one document how marker strings are written through texts with groups, a function and
 * the default, and that a text which merely mentions a marker stays quoted.
 */
import { expect, test } from 'vitest';
import { decodeBsonValuesByDecorators } from './serializeMarkers.ts';

test('marker strings become literals, all else stays JSON', () => {
  const value = {
    id: '$__oid_507f',
    at: '$__tmstmp_1460127718,12',
    like: '$__rgxp_/a\\/b/i',
    code: '$__jswscope_function() {\n}',
    list: ['$__int32_-1', '$__double_1.5e3', 'a "$__oid_"', null, {}],
    nothing: undefined,
  };
  // `integer32` and `double` have no entry, so `default` writes them. `$__jswscope_` must not be
  // taken for `js`.
  const serializers = {
    objectId: 'ObjectId("$1")',
    timestamp: 'Timestamp($1$2)',
    regexp: '/$1/$2',
    jsScope: (_match: string, code = '') => JSON.stringify(code),
    js: 'wrong',
    default: '<$1>',
  };
  expect(decodeBsonValuesByDecorators(value, serializers)).toBe(`{
    "id": ObjectId("507f"),
    "at": Timestamp(1460127718,12),
    "like": /a\\/b/i,
    "code": "function() {\\n}",
    "list": [
        <-1>,
        <1.5e3>,
        "a \\"$__oid_\\"",
        null,
        {}
    ]
}`);
});
