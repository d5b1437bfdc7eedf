/*
 * Holds the sample values that stand in for fields without their own, one table for each built-in
 * target, keyed by the type names of that target. Each table spreads the common samples for
 * strings, booleans and null first, so an entry of the target with the same key would win. Strings
 * can vary by format and MongoDB's numbers by mode.
 */
import type { SampleSettings } from '../target.ts';

/**
 * Used with satisfies, which checks the entries but keeps the exact keys of each table in its
 * type.
 */
type Samples = Readonly<Record<string, SampleSettings>>;

const used = (sample: unknown): SampleSettings => ({ sample, useSample: true });

/**
 * One array serves both MongoDB's arrays and DynamoDB's string sets, so changing it in place would
 * alter both.
 */
const threeItems = ['first array item', 'second array item', 'third array item'];

/** The sample values of fields without their own, by type. */
const baseSamples = {
  string: {
    ...used('Lorem ipsum dolor sit amet'),
    format: {
      'date-time': '2016-04-08T15:06:21.595Z',
      date: '2016-04-08',
      time: '15:06:21.595Z',
      duration: 'P3DT12H',
      email: 'jane.doe@example.com',
      'idn-email': 'jürgen@example.com',
      hostname: 'www.example.com',
      'idn-hostname': 'bücher.example',
      ipv4: '192.0.2.10',
      ipv6: '2001:db8::10',
      uri: 'https://www.example.com/items/10',
      'uri-reference': '/items/10',
      'uri-template': 'https://www.example.com/items/{id}',
      iri: 'https://bücher.example/artikel/10',
      'iri-reference': '/bücher/10',
      uuid: '3f2c9a52-7c1e-4f0b-9d6a-5b8e1c2d4f60',
      'json-pointer': '/items/10',
      'relative-json-pointer': '1/items',
      regex: '^[a-z]+$',
    },
  },
  boolean: used(true),
  null: used(null),
} satisfies Samples;

/**
 * JSON has separate types for whole and other numbers, where MongoDB has modes of one numeric
 * type.
 */
export const jsonSamples = {
  ...baseSamples,
  integer: used(32),
  number: used(32.02),
} satisfies Samples;

/**
 * "$__" marks values that don't exist in JSON: the kind of value, then the value. "&random" is replaced anew each time.
 */
export const mongoDbSamples = {
  ...baseSamples,
  numeric: {
    ...used(32.02),
    mode: { integer32: '$__int32_12', integer64: '$__int64_15', double: 32.02, decimal128: '$__dec128_24.455' },
  },
  array: used(threeItems),
  binary: used('$__bindata_1_232sa3d323sd232a32sda3s2d3a2s1d23s21d3sa'),
  encrypted: { sample: '$__bindata_6_&random[30]' },
  objectId: { fakerFunction: '`$__oid_${faker.database.mongodbObjectId()}`', useSample: true },
  date: used('$__date_2016-04-08T15:06:21.595Z'),
  timestamp: used('$__tmstmp_1460127718,1'),
  regex: used('$__rgxp_/([A-Z]+)/i'),
  JavaScript: used('$__js_function(){}'),
  'JavaScript(w/scope)': used('$__jswscope_function(){}'),
  symbol: used('€'),
  minKey: used('$__minKey_1'),
  maxKey: used('$__maxKey_1'),
  document: { useSample: true },
  subschema: { useSample: true },
} satisfies Samples;

/**
 * Maps and binary sets have useSample off, unlike lists and the other sets.
 */
export const dynamoDbSamples = {
  ...baseSamples,
  number: used(32.02),
  list: { useSample: true },
  map: { useSample: false },
  stringSet: used(threeItems),
  numberSet: used([1, 2, 3]),
  binary: used('$__bindatagenerate_Some binary blob'),
  binarySet: { sample: [], useSample: false },
} satisfies Samples;

export const couchbaseSamples = {
  ...baseSamples,
  number: used(32.02),
} satisfies Samples;
