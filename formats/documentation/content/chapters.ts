/*
 * Collects the chapters of a documentation from a model and the user's selection. `createOutline`
 * creates one scope and hands it to every describing function, which return sections and blocks as
 * plain data. Chapters are awaited one after another, so their order in the list is also the order
 * in which they are made. Containers carry the sections of their entities, while views have a
 * chapter of their own and are only listed in the containers. Several parts call `scope.step` with
 * a title before their work and pass the finished section to the shelf.
 */
import { getFileName } from '../../../common/fileName.ts';
import { hasGraphDiagram } from '../../../config/features/features.ts';
import { getDiagramViewProperties } from '../../../config/levels/drawnItems.ts';
import { getContainerLevel, getModelLevel } from '../../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { noContainer } from '../../../diagrams/layout/containers.ts';
import type { Container } from '../../../model/container.ts';
import type { DiagramView } from '../../../model/diagramView.ts';
import type { Entity } from '../../../model/entity.ts';
import type { TreeItem } from '../../../model/field.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getShownItem } from '../../../modelling/edits/shownItems.ts';
import { findDialect, findDialectOf } from '../../sql/dialectNames.ts';
import type { Block, Outline, PropertyRow, Section } from '../outline.ts';
import type { DocumentationRequest } from '../request.ts';
import { shelve } from '../shelf.ts';
import { describeDefinition, describeEntities, describeView, getListings } from './objects.ts';
import { getLegend } from './legend.ts';
import { applicationLogo, drawContainer, drawDefinitions, drawDiagram } from './pictures.ts';
import { showValue } from './propertyRows.ts';
import { describeRelationships } from './relationships.ts';
import { createScope, mapInTurn, type Scope } from './scope.ts';
import { describeTabs, getDescription, withoutNumbers } from './tabs.ts';

/** Creates the content of a document, in its order. Empty chapters are left out. */
export const createOutline = async (request: DocumentationRequest): Promise<Outline> => {
  const scope = createScope(request);
  const { model, selection, say, source } = scope;
  // The technical name counts only if the model has a code. With an empty code, the title falls
  // back to the model name.
  const title = (source.options.namingConvention.displayName === 'technical' && model.code) || model.modelName;
  // This is made even without a model chapter, because its blocks and sections then become the
  // preface. In that case neither diagram of the model is wanted, so the preface has none.
  const aboutModel = describeModel(scope);
  const hasModelChapter = selection.modelDiagram || (selection.modelGraphDiagram && hasGraphDiagram(scope.target));
  // Only sections decide whether a chapter exists. Blocks alone, such as the drawing of the
  // definitions, do not bring one about.
  const chapter = (key: TextKey, sections: readonly Section[], blocks: readonly Block[] = []): readonly Section[] =>
    sections.length > 0 ? [{ rank: 'chapter', title: say(key), blocks, sections }] : [];
  const definitions: readonly TreeItem[] = model.definitions?.properties ?? [];

  const chapters = [
    ...(hasModelChapter ? [aboutModel] : []),
    ...chapter('OBJECT___BROWSER_DIAGRAM_VIEWS', await describeDiagramViews(scope)),
    ...chapter('DOCUMENTATION___BUCKETS', await describeContainers(scope)),
    ...chapter('OBJECT___BROWSER_VIEWS', await mapInTurn(scope.views, (view) => describeView(scope, view))),
    ...(await describeRelationships(scope)),
    ...chapter(
      'CENTRAL_PANE___TAB_MODEL_DEFINITIONS',
      await mapInTurn(definitions, (definition) => describeDefinition(scope, definition)),
      drawDefinitions(scope),
    ),
  ];
  return {
    title,
    subtitle: getSubtitle(scope),
    logo: request.logo ?? applicationLogo,
    facts: listFacts(scope, title),
    preface: hasModelChapter ? [] : [...(aboutModel.blocks ?? []), ...withoutNumbers(aboutModel.sections ?? [])],
    chapters,
    words: {
      contents: say('DOCUMENTATION___TABLE_OF_CONTENTS'),
      close: say('MODAL_WINDOW___CLOSE'),
      openInNewTab: say('DOCUMENTATION___OPEN_IN_A_NEW_WINDOW'),
    },
  };
};

/** A plugin without its own word would get that of polyglot models. */
const getSubtitle = ({ target, say }: Scope): string =>
  say(
    target.enDbJson?.['DOCUMENTATION___PHYSICAL_MODEL']
      ? 'DOCUMENTATION___PHYSICAL_MODEL'
      : 'DOCUMENTATION___DATA_MODEL',
  );

const listFacts = ({ model, target, filePath, printedOn, say }: Scope, title: string): readonly PropertyRow[] => {
  const facts: readonly (readonly [TextKey, unknown])[] = [
    ['DOCUMENTATION___MODEL_NAME', title],
    ['DOCUMENTATION___DB_VENDOR', model.dbVendor || target.target.name],
    ['DOCUMENTATION___DB_VERSION', model.dbVersion],
    ['DOCUMENTATION___TYPES', describeTypes(target, model)],
    ['DOCUMENTATION___VERSION', model.version],
    ['DOCUMENTATION___AUTHOR', model.author],
    ['DOCUMENTATION___FILE_NAME', filePath && getFileName(filePath)],
    ['DOCUMENTATION___PRINTED_ON', printedOn],
  ];
  // The filter runs on the shown text, not on the stored value, so a fact whose value is written
  // as an empty text disappears together with its name.
  return facts.map(([key, value]) => ({ name: say(key), value: showValue(value) })).filter(({ value }) => value);
};

/** A model in the types of one database may be that of another. */
const describeTypes = (target: TargetConfigs, model: Model): string => {
  // Both dialects must be known. Otherwise the text is empty, and `listFacts` leaves out the row.
  const own = findDialectOf(target);
  const source = findDialect(model.quorvelanMeta?.dialect ?? '');
  return own && source ? getText('DOCUMENTATION___TYPES_CONVERTED', { own: own.title, source: source.title }) : '';
};

const describeModel = (scope: Scope): Section => {
  const { model, target, selection, options, say } = scope;
  // Relationships have their own chapter.
  const tabs = getModelLevel(target).toSpliced(1, 1);
  const diagram = (isWanted: boolean, kind: 'erd' | 'graph', key: TextKey): readonly Section[] => {
    // Nothing is drawn unless the diagram is wanted. A wanted diagram may still come back without
    // blocks, and then its heading is left out too.
    const blocks = isWanted ? drawDiagram(scope, { kind }, say(key)) : [];
    return blocks.length > 0 ? [{ rank: 'part', title: say(key), blocks }] : [];
  };

  return {
    id: model.id,
    rank: 'chapter',
    title: say('DOCUMENTATION___MODEL'),
    blocks: [...getDescription(model), ...getLegend(scope)],
    sections: [
      ...describeTabs(scope, { item: model, path: [model.id], tabs }),
      ...diagram(selection.modelDiagram && options.modelERDiagram, 'erd', 'DOCUMENTATION___RELATIONSHIP_DIAGRAM'),
      ...diagram(
        selection.modelGraphDiagram && hasGraphDiagram(scope.target),
        'graph',
        'DOCUMENTATION___GRAPH_DIAGRAM',
      ),
      ...getListings(scope, model.id),
    ],
  };
};

const describeDiagramViews = async (scope: Scope): Promise<readonly Section[]> => {
  const { model, drawing, selection, say } = scope;
  const describe = async (view: DiagramView, kind: 'erd' | 'graph', key: TextKey): Promise<Section> => {
    await scope.step(view.name, 0);
    // Ids of hidden objects are removed first. An id found among neither entities nor views gives
    // nothing, so a view may refer to objects that no longer exist.
    const shown = view.entities
      ?.filter((id) => !drawing.hiddenObjects?.has(id))
      .flatMap((id) => findInLists<TreeItem>([model.collections, model.views], id) ?? []);
    const pictures = drawDiagram(scope, { kind, diagramId: view.id }, view.name);
    const tabs = [{ tabName: say('DOCUMENTATION___PROPERTIES'), structure: getDiagramViewProperties(scope.target) }];
    // A diagram view has no sections below it, so its properties are turned into blocks and placed
    // between the pictures and the list of objects.
    const properties = withoutNumbers(describeTabs(scope, { item: view, path: [view.id], tabs }));
    const blocks = [...getDescription(view), ...pictures, ...properties, ...listObjects(scope, shown ?? [])];
    return shelve(scope.shelf, { id: view.id, rank: 'object', label: say(key), title: view.name, blocks });
  };
  // Filtering the model's list keeps its order, whatever the order of the selection. Selected ids
  // that the model lacks are ignored.
  const chosen = (ids: ReadonlySet<string>) => (model.diagramViews ?? []).filter(({ id }) => ids.has(id));
  // A selection of graph views may exist for a target without graph diagrams, so the feature is
  // checked here as well.
  const graphs = hasGraphDiagram(scope.target) ? chosen(selection.graphDiagramViews) : [];

  return [
    ...(await mapInTurn(chosen(selection.erDiagramViews), (view) =>
      describe(view, 'erd', 'DOCUMENTATION___ER_DIAGRAM_VIEW'),
    )),
    ...(await mapInTurn(graphs, (view) => describe(view, 'graph', 'DOCUMENTATION___GRAPH_DIAGRAM_VIEW'))),
  ];
};

/** Objects without a container come last. */
const describeContainers = (scope: Scope): Promise<readonly Section[]> => {
  const { model, selection, entities, views, say } = scope;
  const known = indexById(model.buckets);
  // A `bucketId` that the model does not know counts as none. Grouping by the raw id would put
  // such entities under a key that no container below has, and they would be missing from the
  // document.
  const getContainerId = ({ bucketId = '' }: Pick<Entity, 'bucketId'>) =>
    known.has(bucketId) ? bucketId : noContainer;
  const entitiesOf = Map.groupBy(entities, getContainerId);
  const viewsOf = Map.groupBy(views, getContainerId);
  // A container appears if it was selected itself or if an entity or view in it is included. The
  // extra group at the end depends on entities only; views without a container do not call for it,
  // as they have their own chapter.
  const containers: readonly Container[] = [
    ...(model.buckets ?? []).filter(({ id }) => selection.objects.has(id) || entitiesOf.has(id) || viewsOf.has(id)),
    ...(entitiesOf.has(noContainer) ? [{ id: noContainer, name: say('OBJECT___BROWSER_NOT_IN_BUCKET') }] : []),
  ];

  return mapInTurn(containers, async (stored) => {
    const { id } = stored;
    // The shown item can differ from the stored one, so title, description and properties are all
    // read from it. Grouping and links keep using the stored id.
    const item = getShownItem(model, stored);
    const title = scope.nameOf(item);
    await scope.step(title, 0);
    const own = entitiesOf.get(id) ?? [];
    // The group for objects without a container is no item of the model, so it has no properties
    // to describe.
    const tabs = id === noContainer ? [] : getContainerLevel(scope.target);
    return shelve(scope.shelf, {
      id,
      rank: 'group',
      ...(id !== noContainer && { label: say('DOCUMENTATION___BUCKET') }),
      title,
      blocks: [
        ...getDescription(item),
        ...(scope.options.sepContDiag ? drawContainer(scope, id, title) : []),
        ...withoutNumbers([...describeTabs(scope, { item, path: [id], tabs }), ...getListings(scope, id)]),
        ...listObjects(scope, [...own, ...(viewsOf.get(id) ?? [])]),
      ],
      sections: await describeEntities(scope, own),
    });
  });
};

/** Lists entities and views with their descriptions. Without any description, a list would only repeat the contents. */
const listObjects = (scope: Scope, objects: readonly TreeItem[]): readonly Block[] => {
  const views = indexById(scope.model.views);
  // Each object goes into exactly one list: views are those whose id is in the model's views, and
  // all others count as entities.
  const [ownViews, entities] = [true, false].map((isView) => objects.filter(({ id }) => views.has(id) === isView));
  return [
    ...listDescriptions(scope, 'DOCUMENTATION___COLLECTIONS', entities),
    ...listDescriptions(scope, 'OBJECT___BROWSER_VIEWS', ownViews),
  ];
};

const listDescriptions = (
  { model, say, nameOf }: Scope,
  caption: TextKey,
  stored: readonly TreeItem[] = [],
): readonly Block[] => {
  const items = stored.map((item) => getShownItem(model, item));
  // One description is enough to list all objects of the kind, those without one getting an empty
  // cell.
  if (!items.some(({ description }) => description)) return [];

  // Only the first paragraph is shown. The text is split at blank lines, so `Orders` followed by a
  // blank line and further details gives just `Orders`.
  const rows = items.map((item) => ({
    cells: [
      { text: nameOf(item), linkTo: item.id },
      { markdown: showValue(item.description).split(/\n\s*\n/)[0] ?? '' },
    ],
  }));
  return [
    { kind: 'caption', text: say(caption) },
    { kind: 'table', columns: [say('DOCUMENTATION___NAME'), say('DOCUMENTATION___DESCRIPTION')], rows },
  ];
};
