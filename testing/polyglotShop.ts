/*
 * Offers a small polyglot model, builders for its fields and tables, and a function that brings
 * such a model into one of another target. The model has a bucket, two tables, a view, a
 * relationship, a note and a reusable definition, tied together by ids that equal names. The
 * function finds or creates the link between the two models, prepares the source through it and
 * then runs the update. Tests can pass a changed polyglot model to see what an update makes of it.
 */
import { atOnce } from '../common/breathe.ts';
import { polyglotTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import type { Entity } from '../model/entity.ts';
import type { Extended, Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import { updateFromSource } from '../modelling/polyglot/updating/updateFromSource.ts';
import type { UpdateRequest } from '../modelling/polyglot/updating/plan.ts';
import { createLink, getLinks } from '../modelling/polyglot/links.ts';
import { prepareSource } from '../modelling/polyglot/source.ts';

/**
 * The given values come last and win, so a test can change the name or type and keep the id. That
 * is how a renamed field is told from a new one.
 */
export const text = (id: string, values: Partial<Extended<Field>> = {}): Field => ({
  id,
  name: id,
  type: 'string',
  childType: 'varchar',
  ...values,
});

/**
 * An integer column. It becomes part of a primary key only if the values say so: customerId does,
 * buyer doesn't.
 */
const key = (id: string, values: Partial<Extended<Field>> = {}): Field => ({
  id,
  name: id,
  type: 'numeric',
  childType: 'integer',
  mode: 'int',
  ...values,
});

/**
 * Puts the table in the sales bucket. A model that uses it needs a bucket with that id.
 */
export const table = (id: string, properties: readonly Field[]): Entity => ({
  id,
  type: 'object',
  collectionName: id,
  bucketId: 'sales',
  properties,
});

/** A polyglot model with one of everything. Items have their names as ids. */
export const polyglotShop: Model = {
  id: 'polyglot',
  appTarget: 'Vodaravo',
  modelName: 'shop',
  buckets: [{ id: 'sales', name: 'sales', collectionIds: ['customers', 'orders'] }],
  collections: [
    table('customers', [
      key('customerId', { primaryKey: true }),
      text('fullName'),
      {
        id: 'home',
        name: 'home',
        type: 'reference',
        refType: 'model',
        ref: 'address',
        refIdPath: ['polyglot', 'block', 'address'],
      },
    ]),
    table('orders', [
      key('orderId', { primaryKey: true }),
      key('buyer'),
      {
        id: 'tags',
        name: 'tags',
        type: 'array',
        properties: [{ id: 'tag', type: 'string', childType: 'varchar', arrayItem: true }],
      },
    ]),
  ],
  views: [
    {
      id: 'names',
      name: 'names',
      bucketId: 'sales',
      viewOn: 'customers',
      properties: [
        {
          id: 'shown',
          name: 'fullName',
          type: 'reference',
          refType: 'collectionReference',
          ref: 'fullName',
          refIdPath: ['customers', 'fullName'],
        },
      ],
    },
  ],
  relationships: [
    {
      id: 'bought',
      name: 'bought',
      parentCollection: 'customers',
      parentField: [['customers', 'customerId']],
      childCollection: 'orders',
      childField: [['orders', 'buyer']],
    },
  ],
  decorativeSymbols: [{ id: 'note', type: 'annotation', name: 'note' }],
  definitions: {
    id: 'block',
    type: 'definitions',
    properties: [
      { id: 'address', name: 'address', type: 'document', childType: 'object', properties: [text('street')] },
    ],
  },
};

/**
 * The source is left out because it is prepared here from the polyglot model. The rest of the
 * request passes through.
 */
interface Taking extends Omit<UpdateRequest, 'source'> {
  readonly target: TargetConfigs;
  readonly polyglotModel?: Model;
  readonly path?: string;
  readonly normalization?: boolean;
}

/** Derives from a polyglot model, or updates from it where the model has that path already. */
export const deriveOrUpdate = ({
  polyglotModel = polyglotShop,
  path = 'shop.json',
  normalization,
  ...following
}: Taking) => {
  const { model } = following;
  // An existing link with this path makes the call an update. Normalization matters just for a new
  // link; an existing one is used as it is.
  const link =
    getLinks(model).find(({ vodaravoModelPath }) => vodaravoModelPath === path) ??
    createLink(model, path, normalization);
  const source = atOnce(prepareSource({ ...following, polyglotTarget, polyglotModel, link }));
  // Callers choose by the ids of the polyglot model, while the update works with those of the
  // prepared source. An id without an entry in the map stays as it is, and no choice at all stays
  // undefined instead of becoming an empty set.
  const chosen = following.chosen && new Set([...following.chosen].map((id) => source.idMap[id] ?? id));

  // Source and chosen follow the spread, so that the translated ids replace the given ones.
  return atOnce(updateFromSource({ ...following, source, chosen }));
};
