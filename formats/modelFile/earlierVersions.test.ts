/*
 * Opens files of several targets and versions, saves them again, and checks that nothing in them
 * is lost. The helper save runs the whole way from text to model and back to text, and findLost
 * compares the two contents in one direction, so that saving may add values but not drop or change
 * them. Small builders make the fields, boxes and headers from which the list of files is put
 * together. The last two tests look into the opened model instead: at the query of an edited view,
 * and at objects that take their values from definitions.
 */
import { expect, test } from 'vitest';
import { builtInTargets, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecordOrList } from '../../common/records.ts';
import { isRecord } from '../../model/objects.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { graphTarget } from '../../testing/unusualTargets.ts';
import { updatePipelinesAfterEdit } from '../mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import { updateViews } from '../mongoDb/pipeline/updateView.ts';
import { readModelFile } from './readModelFile.ts';
import { prepareModelContentForSave } from './writeModelFile.ts';

type Data = Readonly<Record<string, unknown>>;

/**
 * Keyed by link, since that is what a file has as its appTarget.
 */
const targets = new Map([...builtInTargets, exampleTarget, graphTarget].map((each) => [each.target.link, each]));

/**
 * The file goes in as text, as from a disk. A file that can't be read comes back as a result of
 * another kind, not as an exception, so it is thrown here and the test shows its message.
 */
const open = (file: object) => {
  const reading = readModelFile(JSON.stringify(file), targets);
  if (reading.kind !== 'document') throw new Error(reading.message);
  return reading;
};

/** As the window saves. */
const save = (file: Data): Data => {
  // The cast relies on the file naming a target that is in the map.
  const target = targets.get(String(file['appTarget'])) as TargetConfigs;
  const { document } = open(file);
  // The views are updated before the writing, so a pipeline or a field that this step would drop
  // also counts as lost.
  const saved = { ...document, model: updateViews({ target, model: document.model }) };
  // Parsed again, so that the comparison is with what a file would hold and not with objects in
  // memory.
  return JSON.parse(prepareModelContentForSave({ document: saved, target, applicationVersion: '6.3.0' })) as Data;
};

/** Where the second lacks what the first has. Objects of a list are found by their ids. */
const findLost = (before: unknown, after: unknown, place = ''): readonly string[] => {
  // A simple value has to be identical. Otherwise the result names the path and what is there now:
  // a missing name of the model gives "/modelName: undefined".
  if (!isRecordOrList(before)) return before === after ? [] : [`${place}: ${JSON.stringify(after)}`];

  // Only the keys of the first are walked, so whatever is only in the second goes unnoticed, as
  // intended for values that saving adds.
  return Object.entries(before).flatMap(([key, value]) => {
    const id = Array.isArray(before) && isRecord(value) ? value['GUID'] : undefined;
    // An object with an id may move within its list, while anything else has to stay at its key or
    // index. Object(after) makes an empty object of undefined, so below a missing branch each lost
    // value is listed, and the search doesn't stop with an exception.
    const found = id && Array.isArray(after) ? after.find((each: Data) => each['GUID'] === id) : Object(after)[key];
    return findLost(value, found, `${place}/${key}`);
  });
};

/**
 * The GUID is the same in each call, so header('', '').GUID gives the id of the model wherever a
 * reference needs it in its path.
 */
const header = (appTarget: string, version: string) => ({
  GUID: 'aaaaaaaa-0000-4000-8000-000000000001',
  modelName: 'Shop',
  appTarget,
  dbVendor: appTarget,
  dbVersion: 'v5.0',
  persistenceSchemaVersion: 1,
  applicationInformation: { version },
});
/**
 * The id is also the name, which keeps paths such as ['buyers', 'key'] readable. Values in more
 * come last and can replace both: field('full 0', { name: 'full' }) has another name than id.
 */
const field = (GUID: string, more?: object) => ({ GUID, name: GUID, type: 'string', isActivated: true, ...more });
/**
 * A field of a view that refers to a field of an entity, once by a path of ids and once by a path
 * of names. The name serves in both, because ids and names of fields are the same here.
 */
const shown = (entity: string, name: string) => ({
  GUID: `shown ${name}`,
  name,
  type: 'reference',
  refType: 'collectionReference',
  refIdPath: [entity, name],
  $ref: `#collection/definitions/${entity}/${name}`,
  ref: name,
});

/**
 * These differ in blanks, in 1 or true for a shown field, and in their stages. Since findLost
 * compares a pipeline as one string, it has to come back letter for letter, blanks included.
 */
const pipelines = [
  '[{"$project": {"full": {"$concat": ["$first", "-", "$last"]}, "email": 1}}]',
  '[{ "$match": { "email": { "$ne": null } } }, { "$project": { "_id": 0, "email": true, "kind": "buyer" } }, { "$sort": { "email": 1 } }]',
  '[{"$geoNear": {"near": [0, 0], "distanceField": "full"}}]',
  '[{"$group": {"_id": "$email", "full": {"$max": {"$strLenCP": "$last"}}}}]',
];
const people = {
  GUID: 'people',
  collectionName: 'people',
  bucketId: 'shop',
  properties: ['first', 'last', 'email'].map((name) => field(name)),
};
/**
 * Each view has the fields full and email, whatever its pipeline yields. The second one yields
 * email and kind, but full with its comment has to stay in the file all the same. The place in the
 * list is part of the ids, so that no two views share one.
 */
const views = pipelines.map((pipeline, place) => ({
  GUID: `view ${place}`,
  name: `view ${place}`,
  viewOn: 'people',
  bucketId: 'shop',
  pipeline,
  properties: [
    field(`full ${place}`, { name: 'full', comments: 'For letters' }),
    { ...shown('people', 'email'), GUID: `email ${place}` },
  ],
}));

/**
 * The id is that of the object which the box shows, not one of its own. Only x varies, so the
 * boxes of a diagram are in a row.
 */
const box = (id: string, place: number) => ({ GUID: id, x: place, y: 40, width: 240, height: 90, color: {} });
const styles = { GUID: 'line', autoPositioning: false, thickness: 4, shape: [{ x: 1, y: 2 }], sides: ['left', 'top'] };

/** Of each kind of object one, with what people and the application note on it. */
const notes = { code: 'x', description: 'd', comments: 'c', quorvelanMeta: { namingConvention: 'code' } };
/**
 * The links between these objects have to agree, so a change to one id means a change in several
 * places: the relationship bought is also named by the fields key and by, and its box settings are
 * in the diagram view sales. Keys such as ofAnotherTool, and the id and GUID deep inside, have to
 * survive like any other content.
 */
const everything = {
  ...notes,
  author: 'Ada',
  isLineageEnabled: true,
  sources: [{ GUID: 'source', sourceName: 'CRM' }],
  ofAnotherTool: [{ GUID: 'own', deep: { id: 'x', GUID: 'y' } }],
  buckets: [{ GUID: 'shop', name: 'shop', ...notes, collectionIds: ['buyers', 'orders'], isActivated: false }],
  collections: [
    {
      GUID: 'buyers',
      collectionName: 'buyers',
      type: 'object',
      bucketId: 'shop',
      id: 'https://shop.example/buyers',
      additionalProperties: true,
      collectionUsers: [{ GUID: 'user', user: 'ada' }],
      indexes: [{ GUID: 'index', name: 'index', keys: [{ keyId: 'key', type: 'ascending' }] }],
      ...notes,
      definitions: {
        GUID: 'internal',
        type: 'definitions',
        properties: [field('inner', { definitionRefs: [['buyers', 'toInner']] })],
      },
      properties: [
        field('key', { ...notes, primaryKey: true, partitionKey: true, childRelationships: ['bought'] }),
        field('home', {
          type: 'reference',
          refType: 'model',
          ref: 'address',
          refIdPath: [header('', '').GUID, 'block', 'address'],
          $ref: '#model/definitions/address',
          refDescription: 'Where letters go',
        }),
        field('toInner', {
          type: 'reference',
          refType: 'internal',
          ref: 'inner',
          refIdPath: ['buyers', 'internal', 'inner'],
          $ref: '#/definitions/inner',
        }),
        field('several', { type: 'multiple', multipleTypes: [field('text'), field('none', { type: 'null' })] }),
        field('choice', {
          type: 'choice',
          choice: 'oneOf',
          properties: [{ GUID: 'first', type: 'subschema', subschema: true, properties: [field('a')] }],
        }),
        field('pattern', { isPatternField: true, name: '^x', sampleName: 'x1' }),
        field('list', { type: 'array', minItems: 1, properties: [{ GUID: 'item', type: 'string', arrayItem: true }] }),
        field('case', {
          type: 'conditional',
          properties: ['if', 'then', 'else'].map((name) => field(name, { type: 'conditionalItem', conditional: name })),
        }),
        field('link', { type: 'object', dbRef: true, properties: [field('$ref'), field('$id')] }),
        field('sum', {
          type: 'number',
          minimum: 1,
          exclusiveMaximum: 5,
          default: 3,
          enum: [3, 4],
          dependencies: ['key'],
        }),
      ],
    },
    {
      GUID: 'orders',
      collectionName: 'orders',
      bucketId: 'shop',
      properties: [
        field('by', {
          foreignCollection: 'buyers',
          foreignField: ['buyers', 'key'],
          relationshipType: 'Foreign Key',
          parentRelationship: 'bought',
        }),
      ],
    },
  ],
  relationships: [
    {
      GUID: 'bought',
      name: 'bought',
      ...notes,
      relationshipType: 'Foreign Key',
      parentCollection: 'buyers',
      parentField: [['buyers', 'key']],
      parentCardinality: '1',
      childCollection: 'orders',
      childField: [['orders', 'by']],
      childCardinality: '0..n',
      biDirectional: true,
      customProperties: { since: 2001 },
      quorvelanStyles: styles,
    },
  ],
  definitions: {
    GUID: 'block',
    type: 'definitions',
    properties: [
      field('address', {
        type: 'object',
        ...notes,
        properties: [field('street')],
        definitionRefs: [['buyers', 'home']],
      }),
    ],
  },
  externalDefinitions: {
    GUID: 'external',
    type: 'definitions',
    missedFilePaths: ['lost.json'],
    properties: [field('money', { link: 'money.json', kind: 'relative', fileType: 'jsonSchema' })],
  },
  diagramViews: [{ GUID: 'sales', name: 'sales', buckets: ['shop'], entities: ['buyers'], ...notes }],
  decorativeSymbols: [{ GUID: 'note', type: 'rectangle', name: 'note', bucketId: 'shop' }],
  settings: {
    ofAnotherTool: { x: 1 },
    dtDiagram: { collapsedNodes: [['buyers', 'list']] },
    centralPane: {
      dbLevel: {
        erd: [box('buyers', 20), box('orders', 400)],
        decorativeSymbols: [{ ...box('note', 800), border: true, fontSize: 14, layer: 'front' }],
        displayOptions: { comments: true },
        erdBackgroundColor: { hex: '#ffffff' },
        nestedCollectionsLayout: 'vertical',
        diagramViews: [
          { GUID: 'sales', entities: [box('buyers', 40)], relationships: [{ GUID: 'bought', thickness: 3 }] },
        ],
        graphView: { erd: [{ GUID: 'buyers', x: 1, y: 2, size: 50, isPined: true }], forceLayout: false },
        erdDefinitions: { erd: [box('address', 5)] },
      },
    },
  },
};

/**
 * Three files are about one target each: views with pipelines, a foreign key that is part of a
 * composite primary key, and a relationship that has its own box between two entities. Then
 * everything is combined with six targets and two versions, which makes 12 more files, 15 in all.
 * Some of these targets may have no use for part of the content, but it has to be kept.
 */
const files: readonly Data[] = [
  {
    ...header('MONGODB', '6.2.1'),
    buckets: [{ GUID: 'shop', name: 'shop', collectionIds: ['people'] }],
    collections: [people],
    views,
  },
  {
    ...header('PLAINSQL', '4.0.0'),
    buckets: [{ GUID: 'shop', name: 'shop', collectionIds: ['orders', 'lines'] }],
    collections: [
      {
        GUID: 'orders',
        collectionName: 'orders',
        bucketId: 'shop',
        properties: [field('order_id', { type: 'numeric', childType: 'int', primaryKey: true })],
      },
      {
        GUID: 'lines',
        collectionName: 'lines',
        bucketId: 'shop',
        primaryKey: [{ GUID: 'key', compositePrimaryKey: [{ keyId: 'order' }, { keyId: 'line_no' }] }],
        properties: [
          field('order', {
            type: 'numeric',
            childType: 'int',
            compositePrimaryKey: true,
            foreignCollection: 'orders',
            foreignField: ['orders', 'order_id'],
            relationshipType: 'Foreign Key',
            parentRelationship: 'has',
          }),
          field('line_no', { type: 'numeric', childType: 'int', compositePrimaryKey: true }),
        ],
      },
    ],
    relationships: [
      {
        GUID: 'has',
        name: 'has',
        relationshipType: 'Foreign Key',
        parentCollection: 'orders',
        parentField: [['orders', 'order_id']],
        parentCardinality: '1',
        childCollection: 'lines',
        childField: [['lines', 'order']],
        childCardinality: '0..n',
        quorvelanStyles: styles,
      },
    ],
    settings: { centralPane: { dbLevel: { erd: [box('orders', 20), box('lines', 400)] } } },
  },
  {
    ...header('GRAPH', '5.3.0'),
    collections: ['buyer', 'article'].map((GUID) => ({ GUID, collectionName: GUID, properties: [] })),
    relationships: [
      {
        GUID: 'buys',
        name: 'buys',
        level: 'entity',
        parentCollection: 'buyer',
        childCollection: 'article',
        quorvelanStyles: styles,
      },
    ],
    settings: { centralPane: { dbLevel: { erd: [box('buyer', 20), box('buys', 400), box('article', 800)] } } },
  },
  ...['JSON', 'MONGODB', 'DYNAMODB', 'COUCHBASE', 'PLAINSQL', 'Vodaravo'].flatMap((target) =>
    ['3.0.1', '6.2.2'].map((version) => ({ ...header(target, version), ...everything })),
  ),
];

test.each(files)('a file of $appTarget by $applicationInformation.version is saved without a loss', (file) => {
  // The version is left out of the comparison, because save writes as 6.3.0 and the files are of
  // other versions.
  const { applicationInformation: _stamp, ...content } = file;
  const saved = save(file);

  expect(findLost(content, saved)).toEqual([]);
  // This compares in both directions, unlike findLost: what the first save has added must be there
  // once, and a second save must change nothing.
  expect(save(saved)).toEqual(saved);
});

test('an edit of a view changes its query where it is about it', () => {
  // The first file is the one with views, and its first view shows full, made by $concat, and
  // email.
  const { model } = open(files[0]!).document;
  const [view] = model.views!;
  const [full, ...others] = view!.properties!;
  // Gives the view another list of fields and returns its new pipeline as an object. The model
  // from before the edit goes along, as a new name can only be told from a new field by comparing
  // the two.
  const change = (properties: typeof others) =>
    JSON.parse(
      updatePipelinesAfterEdit({
        target: mongoDbTarget,
        model: { ...model, views: [{ ...view!, properties }] },
        before: model,
      }).views![0]!.pipeline!,
    );
  const expression = { $concat: ['$first', '-', '$last'] };

  // A new name changes the key in $project, but neither the expression behind it nor the entry for
  // email.
  expect(change([{ ...full!, name: 'whole' }, ...others])).toEqual([{ $project: { whole: expression, email: 1 } }]);
  // Without its field, email also goes from $project, and full stays as it was.
  expect(change([full!])).toEqual([{ $project: { full: expression } }]);
});

test('what a derived model leaves to its definitions is shown, and other readers find the link again', () => {
  // The constant id is declared further down. That works because follow is first called when the
  // file is put together, after that declaration.
  const follow = (ref: string) => ({
    type: 'reference',
    refType: 'vodaravo',
    ref,
    refIdPath: [id, 'polyglot', ref],
    $ref: `#external/definitions/${ref}`,
  });
  const link = { link: 'shop.json', kind: 'relative' };
  const id = header('', '').GUID;
  // Inside the definitions, paths start with the id of a definition, buyer or order, and not with
  // that of an entity, buyers or orders.
  const ends = { parentField: [['buyer', 'id']], childField: [['order', 'by']] };
  // The entities and the relationship carry little more than their link to a definition. The only
  // value of its own that the relationship has is the childCardinality in its referenceDiff.
  const file = {
    ...header('PLAINSQL', '6.1.0'),
    collections: [
      { GUID: 'buyers', collectionName: 'buyers', ...follow('buyer') },
      { GUID: 'orders', collectionName: 'orders', ...follow('order') },
    ],
    relationships: [{ GUID: 'line', name: 'bought', ...follow('bought'), referenceDiff: { childCardinality: '1..n' } }],
    vodaravoDefinitions: {
      GUID: 'polyglot',
      type: 'definitions',
      properties: [
        {
          GUID: 'buyer',
          collectionName: 'buyers',
          definitionEntityType: 'collection',
          properties: [field('id')],
          ...link,
        },
        {
          GUID: 'order',
          collectionName: 'orders',
          definitionEntityType: 'collection',
          properties: [field('by')],
          ...link,
        },
        {
          GUID: 'bought',
          name: 'bought',
          definitionEntityType: 'relationship',
          comments: 'In the shop',
          relationshipType: 'Foreign Key',
          parentCollection: 'buyer',
          childCollection: 'order',
          parentCardinality: '1',
          childCardinality: '0..n',
          ...ends,
          ...link,
        },
      ],
    },
  };
  // The comments and the parentCardinality come from the definition, while "1..n" from the
  // referenceDiff replaces its "0..n". The ends are translated to the entities of the model: buyer
  // becomes buyers, and ['order', 'by'] becomes ['orders', 'order', 'by'], with the entity in
  // front of the definition.
  const shownValues = {
    comments: 'In the shop',
    parentCollection: 'buyers',
    childField: [['orders', 'order', 'by']],
    parentCardinality: '1',
    childCardinality: '1..n',
  };
  const { model } = open(file).document;
  const saved = save(file);

  expect(model.relationships).toMatchObject([shownValues]);
  // The field by has no foreign key in its definition, so what the relationship adds to it appears
  // as a difference of the entity orders.
  expect(model.collections?.[1]?.referenceDiff?.properties).toMatchObject([{ relationshipType: 'Foreign Key' }]);
  // The saved relationship has both its full values and its link, so a reader that doesn't resolve
  // references still finds the values. Each definition also lists what refers to it, as paths of a
  // single id.
  expect(saved).toMatchObject({
    relationships: [{ ...shownValues, ...follow('bought') }],
    vodaravoDefinitions: { properties: ['buyers', 'orders', 'line'].map((each) => ({ definitionRefs: [[each]] })) },
  });
  // The type "reference" and the values written in full must not change what is in memory when the
  // file is opened again.
  expect(open(saved).document.model.relationships).toEqual(model.relationships);
});
