import type { Model } from '../../model/model.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { readBoxes } from '../../diagrams/layout/readBoxes.ts';
import type { DiagramViewLayout, ErdLayout, GraphViewLayout } from '../../model/layout.ts';

type Settings = Readonly<Record<string, unknown>>;

/** A file keeps the layout among the model's settings, beside what others keep there. */
export const addLayout = (settings: Settings | undefined, layout: ErdLayout): Settings => ({
  ...settings,
  centralPane: { ...getCentralPane(settings), dbLevel: omit(layout, selectionKeys) },
});

/** What is selected changes all the time. In a file it would be a difference between versions that nobody made. */
const selectionKeys = [
  'activeRelationship',
  'selectedCollections',
  'selectedRelationshipIds',
  'relationshipUpdateDisabled',
] as const;

/** The model as the window has it: the layout stands apart, and settings are there only if someone else's are left. */
export const splitLayout = (model: Model): { readonly model: Model; readonly layout: ErdLayout } => {
  const { settings, ...rest } = model;
  const { dbLevel, ...centralPane } = getCentralPane(settings);
  const left = { ...settings, centralPane };
  const isEmpty = Object.keys(centralPane).length === 0 && Object.keys(left).length === 1;

  return { model: isEmpty ? rest : { ...rest, settings: left }, layout: readLayout(dbLevel) };
};

const getCentralPane = (settings: Settings | undefined): Settings => {
  const centralPane = settings?.['centralPane'];
  return isRecord(centralPane) ? centralPane : {};
};

/** A layout that is whole, whatever the file holds: the lists are lists, and every box has a place. */
const readLayout = (stored: unknown): ErdLayout => {
  const layout = withoutWrongKinds(isRecord(stored) ? stored : {});
  const { graphView, diagramViews } = layout;

  // Every member keeps its place, so that saving again changes no line of the file.
  return {
    ...layout,
    ...readBoxLists(layout),
    ...(isRecord(graphView) && { graphView: readGraphView(graphView) }),
    ...(Array.isArray(diagramViews) && { diagramViews: diagramViews.filter(isRecord).map(readDiagramView) }),
  };
};

const readBoxLists = ({ erd, buckets, decorativeSymbols }: Settings): ErdLayout => ({
  erd: readBoxes(erd),
  buckets: readBoxes(buckets),
  decorativeSymbols: readBoxes(decorativeSymbols),
});

const readGraphView = (stored: Settings): GraphViewLayout => ({
  ...withoutWrongKinds(stored),
  ...readBoxLists(stored),
});

const readDiagramView = (stored: Settings): DiagramViewLayout => {
  const { graphView } = stored;
  return {
    ...withoutWrongKinds(stored),
    entities: readBoxes(stored['entities']),
    ...(isRecord(graphView) && { graphView: readGraphView(graphView) }),
  } as DiagramViewLayout;
};

const lists = new Set([
  'buckets',
  'decorativeSymbols',
  'diagramViews',
  'relationships',
  'hiddenBuckets',
  'options',
  'collapsedNodes',
  'expandCollections',
]);
const records = new Set(['graphView', 'displayOptions', 'erdDefinitions', 'erdBackgroundColor']);

/** What isn't a list where one belongs counts as missing: every diagram can do without. */
const withoutWrongKinds = (stored: Settings): Settings =>
  omit(
    stored,
    Object.keys(stored).filter(
      (key) => (lists.has(key) && !Array.isArray(stored[key])) || (records.has(key) && !isRecord(stored[key])),
    ),
  );
