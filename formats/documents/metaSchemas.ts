/*
 * Finds a schema of JSON Schema by its address and gives it as a text file that can be read like
 * other source files. The address selects one of the schemas that come with Ajv, and a replacer
 * rewrites its references while it is turned into text. The imported objects are shared by all
 * calls and stay unchanged. An unknown address gives `undefined`.
 */
import draft04 from 'ajv-draft-04/dist/refs/json-schema-draft-04.json' with { type: 'json' };
import draft06 from 'ajv/dist/refs/json-schema-draft-06.json' with { type: 'json' };
import draft07 from 'ajv/dist/refs/json-schema-draft-07.json' with { type: 'json' };
import draft2019 from 'ajv/dist/refs/json-schema-2019-09/schema.json' with { type: 'json' };
import applicator2019 from 'ajv/dist/refs/json-schema-2019-09/meta/applicator.json' with { type: 'json' };
import content2019 from 'ajv/dist/refs/json-schema-2019-09/meta/content.json' with { type: 'json' };
import core2019 from 'ajv/dist/refs/json-schema-2019-09/meta/core.json' with { type: 'json' };
import format2019 from 'ajv/dist/refs/json-schema-2019-09/meta/format.json' with { type: 'json' };
import metaData2019 from 'ajv/dist/refs/json-schema-2019-09/meta/meta-data.json' with { type: 'json' };
import validation2019 from 'ajv/dist/refs/json-schema-2019-09/meta/validation.json' with { type: 'json' };
import draft2020 from 'ajv/dist/refs/json-schema-2020-12/schema.json' with { type: 'json' };
import applicator2020 from 'ajv/dist/refs/json-schema-2020-12/meta/applicator.json' with { type: 'json' };
import content2020 from 'ajv/dist/refs/json-schema-2020-12/meta/content.json' with { type: 'json' };
import core2020 from 'ajv/dist/refs/json-schema-2020-12/meta/core.json' with { type: 'json' };
import formatAnnotation2020 from 'ajv/dist/refs/json-schema-2020-12/meta/format-annotation.json' with { type: 'json' };
import metaData2020 from 'ajv/dist/refs/json-schema-2020-12/meta/meta-data.json' with { type: 'json' };
import unevaluated2020 from 'ajv/dist/refs/json-schema-2020-12/meta/unevaluated.json' with { type: 'json' };
import validation2020 from 'ajv/dist/refs/json-schema-2020-12/meta/validation.json' with { type: 'json' };
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { createTextFile, type SourceFile } from '../reading/sourceFile.ts';

/** The schemas of JSON Schema itself. Validators know them without a network, so other schemas refer to them. */
export const findMetaSchema = ({ origin, pathname }: URL): SourceFile | undefined => {
  // Draft 04 names itself with `id`, later drafts with `$id`. Only the path is compared, so `http`
  // or `https`, the host and a trailing `#` make no difference.
  const schema = metaSchemas.find(({ $id, id }) => new URL(String($id ?? id)).pathname === pathname);
  if (!schema) return undefined;

  // In later drafts, the parts of a meta-schema refer to the schema that uses them. Copied into another schema, they
  // would mean that one.
  const withPlainReferences = (key: string, value: JsonSchema): unknown => {
    // Returning `undefined` drops the key. An anchor with an object below it stays, because there
    // the meta-schema describes the keyword as a property instead of using it.
    if (key === '$vocabulary' || (dynamicAnchors.includes(key) && typeof value !== 'object')) return undefined;
    // The whole object is replaced, with anything beside the reference. In `applicator2019`,
    // `$schema` names the full draft, so `{ $recursiveRef: '#' }` becomes a `$ref` to that draft,
    // not to the part.
    return typeof (value['$recursiveRef'] ?? value['$dynamicRef']) === 'string' ? { $ref: schema['$schema'] } : value;
  };
  return createTextFile(origin + pathname, JSON.stringify(schema, withPlainReferences));
};

const dynamicAnchors = ['$recursiveAnchor', '$dynamicAnchor'];

/**
 * Each entry needs an absolute `$id` or `id`, since the search passes it to `new URL`, which
 * throws for anything else.
 */
const metaSchemas: readonly JsonSchema[] = [
  draft04,
  draft06,
  draft07,
  draft2019,
  applicator2019,
  content2019,
  core2019,
  format2019,
  metaData2019,
  validation2019,
  draft2020,
  applicator2020,
  content2020,
  core2020,
  formatAnnotation2020,
  metaData2020,
  unevaluated2020,
  validation2020,
];
