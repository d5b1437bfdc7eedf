/*
 * Builds a random graph model, edits it further and checks that the delta knows the new state of
 * each edge that is new or different. Edges are reduced to texts of their names and fields, first
 * to find those that changed, then to compare the delta with the full model.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { readDelta } from '../../formats/delta/readDelta.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { joinEdges } from '../../modelling/relationships/edges.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { createRandomModel, editRandomly, editsWithinModel } from '../../testing/edits/createRandomModel.ts';
import { graphTarget as target } from '../../testing/unusualTargets.ts';
import { createDelta } from '../../testing/writeAlter.ts';

/** The fields of each edge, with the values by which a database would tell them apart. Their order is none of these. */
const outlineEdges = (model: Model): ReadonlyMap<string, string> =>
  new Map(
    joinEdges(model, model.relationships ?? []).map(({ id, name, properties = [] }) => [
      id,
      JSON.stringify([
        name,
        properties.map((field) => [field.id, field.name, field.childType ?? field.type]).toSorted(),
      ]),
    ]),
  );

test.each(listSeeds(8))('an update script knows what has become of each edge of a graph (seed %i)', (seed) => {
  // Both rounds share one picker, so the later edits go on in its sequence and a seed repeats the
  // whole case.
  const editing = { target, pick: createPicker(seed), names: editsWithinModel };
  const before = createRandomModel({ ...editing, steps: 120 });
  const after = editRandomly(before, { ...editing, steps: 20 });
  const [left, right] = [before, after].map((model) => ({ model, layout: emptyLayout }));
  const delta = atOnce(createDelta({ target, left: left!, right: right!, options: { matching: 'id' } }));
  const relationships = readDelta(delta.model).relationships.new;

  const [old, present] = [before, after].map(outlineEdges);
  // The tables come from the new model, but the relationships from the delta alone. The
  // connections are emptied so that they can't make up for an edge that the delta lacks.
  const told = outlineEdges({ ...after, relationships, graphConnections: [] });
  const changed = [...present!].filter(([id, edge]) => old!.get(id) !== edge);
  // An edge that the delta lacks gives undefined here and fails. Deleted edges aren't among those
  // of the new model and aren't judged.
  expect(changed.map(([id]) => told.get(id))).toEqual(changed.map(([, edge]) => edge));
});
