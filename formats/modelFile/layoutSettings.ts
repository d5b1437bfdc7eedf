import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import {
  createContainerFinder,
  getContainerRectangle,
  groupBoxesByContainer,
} from '../../diagrams/layout/containers.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, isTextList, omit, recordOrEmpty } from '../../model/objects.ts';
import { readBoxes } from '../../diagrams/layout/readBoxes.ts';
import type {
  DiagramViewLayout,
  ErdBox,
  ErdDefinitionsLayout,
  ErdLayout,
  GraphViewLayout,
} from '../../model/layout.ts';

type Settings = Readonly<Record<string, unknown>>;

/** In a file, the layout is one of the model's settings, beside those of other programs. */
export const addLayout = (settings: Settings | undefined, layout: ErdLayout): Settings => ({
  ...settings,
  centralPane: { ...getCentralPane(settings), dbLevel: omit(layout, [...selectionKeys, 'dtDiagram']) },
  ...(layout.dtDiagram && { dtDiagram: layout.dtDiagram }),
});

/** The selection isn't saved: it changes all the time, and would be a difference between versions that nobody made. */
const selectionKeys = [
  'activeRelationship',
  'selectedCollections',
  'selectedRelationshipIds',
  'relationshipUpdateDisabled',
] as const;

/** Separates the layout from the model. Settings only stay if another program has written some. */
export const splitLayout = (model: Model): { readonly model: Model; readonly layout: ErdLayout } => {
  const { settings, ...rest } = model;
  const { dbLevel, ...centralPane } = getCentralPane(settings);
  const { dtDiagram, ...others } = settings ?? {};
  const left = { ...others, centralPane };
  const isEmpty = Object.keys(centralPane).length === 0 && Object.keys(left).length === 1;

  return {
    model: isEmpty ? rest : { ...rest, settings: left },
    layout: { ...placeBrokenBoxes(readLayout(dbLevel), dbLevel, model), ...readTrees(dtDiagram) },
  };
};

/** Boxes with a broken position are placed among the others of their container. */
const placeBrokenBoxes = (layout: ErdLayout, stored: unknown, model: Model): ErdLayout => {
  const boxes = isRecord(stored) && Array.isArray(stored['erd']) ? stored['erd'].filter(isRecord) : [];
  // In JSON, a number that isn't valid becomes null.
  const broken = new Set(boxes.filter(({ x, y }) => [x ?? null, y ?? null].includes(null)).map(({ id }) => id));
  if (broken.size === 0) return layout;

  const findContainer = createContainerFinder(model);
  const sound = groupBoxesByContainer(
    layout.erd.filter(({ id }) => !broken.has(id)),
    model,
  );
  const place = (box: ErdBox): ErdBox => {
    const { x, y } = getContainerRectangle(sound.get(findContainer(box.id) ?? '') ?? [], erdConfig) ?? box;
    return { ...box, x, y };
  };
  return { ...layout, erd: layout.erd.map((box) => (broken.has(box.id) ? place(box) : box)) };
};

const readTrees = (stored: unknown): Pick<ErdLayout, 'dtDiagram'> => {
  if (!isRecord(stored)) return {};
  const { collapsedNodes } = stored;
  return {
    dtDiagram: { ...stored, collapsedNodes: Array.isArray(collapsedNodes) ? collapsedNodes.filter(isTextList) : [] },
  };
};

const getCentralPane = (settings: Settings | undefined): Settings => {
  const centralPane = settings?.['centralPane'];
  return recordOrEmpty(centralPane);
};

/** A complete layout, whatever the file has: the lists are lists, and every box has a position. */
const readLayout = (stored: unknown): ErdLayout => {
  const layout = withoutWrongKinds(recordOrEmpty(stored));
  const { graphView, diagramViews, erdDefinitions } = layout;

  // The members keep their order, so that saving again changes no line of the file.
  return {
    ...layout,
    ...readBoxLists(layout, someBox),
    ...(isRecord(graphView) && { graphView: readGraphView(graphView) }),
    ...(isRecord(erdDefinitions) && { erdDefinitions: readDefinitionsDiagram(erdDefinitions) }),
    ...(Array.isArray(diagramViews) && { diagramViews: diagramViews.map(readDiagramView) }),
  };
};

const readBoxLists = ({ erd, buckets, decorativeSymbols }: Settings, nodeMeasures: Partial<ErdBox>): ErdLayout => ({
  erd: readPlaced(erd, nodeMeasures),
  buckets: readPlaced(buckets, somePlace),
  decorativeSymbols: readPlaced(decorativeSymbols, someBox),
});

const somePlace = { x: 10, y: 10 };
const someBox = { ...somePlace, width: 100, height: 100 };

/** A single box without a position or a size would break the whole diagram. */
const readPlaced = (stored: unknown, needed: Partial<ErdBox>): readonly ErdBox[] =>
  readBoxes(stored).map((box) => (Object.keys(needed).every((key) => key in box) ? box : { ...needed, ...box }));

const readGraphView = (stored: Settings): GraphViewLayout => ({
  ...withoutWrongKinds(stored),
  ...readBoxLists(stored, somePlace),
});

const readDefinitionsDiagram = (stored: Settings): ErdDefinitionsLayout => ({
  ...withoutWrongKinds(stored),
  entities: Array.isArray(stored['entities']) ? stored['entities'].filter(isText) : [],
  erd: readPlaced(stored['erd'], someBox),
  decorativeSymbols: readPlaced(stored['decorativeSymbols'], someBox),
});

const readDiagramView = (stored: Settings): DiagramViewLayout => {
  const { graphView, buckets, decorativeSymbols } = stored;
  return {
    ...withoutWrongKinds(stored),
    entities: readPlaced(stored['entities'], someBox),
    ...(Array.isArray(buckets) && { buckets: readPlaced(buckets, somePlace) }),
    ...(Array.isArray(decorativeSymbols) && { decorativeSymbols: readPlaced(decorativeSymbols, someBox) }),
    ...(isRecord(graphView) && { graphView: readGraphView(graphView) }),
  } as DiagramViewLayout;
};

const isText = (value: unknown): boolean => typeof value === 'string';

/** The lists of a layout, with a check for the entries of each. */
const lists = new Map<string, (entry: unknown) => boolean>([
  ['buckets', isRecord],
  ['decorativeSymbols', isRecord],
  ['diagramViews', isRecord],
  ['relationships', isRecord],
  ['options', isRecord],
  ['hiddenBuckets', isText],
  ['collapsedNodes', isText],
  ['expandCollections', isText],
]);
const records = new Set(['graphView', 'displayOptions', 'erdDefinitions', 'erdBackgroundColor']);

/** Removes settings of the wrong kind. Every diagram works without them. */
const withoutWrongKinds = (stored: Settings): Settings =>
  Object.fromEntries(
    Object.entries(stored).flatMap(([key, value]) => {
      const isEntry = lists.get(key);
      if (isEntry) return Array.isArray(value) ? [[key, value.filter(isEntry)]] : [];
      return records.has(key) && !isRecord(value) ? [] : [[key, value]];
    }),
  );
