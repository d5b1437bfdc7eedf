/*
 * Measures converting entities to JSON schemas, back from them and to sample documents. The
 * functions for one size share a model, so later runs meet objects that earlier ones have already
 * used.
 */
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { convertJsonSchemaToEntity } from '../../formats/jsonSchema/readSchema.ts';
import { convertEntityToJsonSchema, type SchemaType } from '../../formats/jsonSchema/writeSchema.ts';
import { getSampleDocument } from '../../formats/samples/sampleDocument.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { medianTime, type Measure } from './measure.ts';

export const measures: readonly Measure[] = [1250, 5000].flatMap((count): readonly Measure[] => {
  // The models of both sizes are made when this module is loaded, before any measure runs.
  const { model } = createLargeModel(count);
  const { collections = [] } = model;
  const writeAll = (schemaType: SchemaType) =>
    collections.map((collection) => convertEntityToJsonSchema({ target, model, collection, schemaType }));
  // The default value is evaluated before `medianTime` is called, so writing the schemas doesn't
  // count as reading.
  const readAll = (schemas = writeAll('extended')) =>
    medianTime(() => schemas.map((schema) => convertJsonSchemaToEntity({ target, model, schema })), 3);
  const sampleAll = async () => {
    // The samples are made one after another, so the time is their sum.
    for (const collection of collections) await getSampleDocument({ target, model, collection });
  };

  return [
    { name: `standard schemas of ${count} entities`, run: () => medianTime(() => writeAll('standard')) },
    { name: `extended schemas of ${count} entities`, run: () => medianTime(() => writeAll('extended')) },
    { name: `${count} entities from their schemas`, run: () => readAll() },
    { name: `samples of ${count} entities`, run: () => medianTime(sampleAll, 3) },
  ];
});
