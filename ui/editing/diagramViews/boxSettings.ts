/*
 * Reads and changes how an object is drawn, which is stored in two places: some settings lie on
 * the box itself, the others in the layout's options under the object's id. The list `ofBox`
 * decides between them, for reading as well as for writing. After a change, the entity or the
 * containers are fitted again.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { pick } from '../../../model/objects.ts';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { getBoxOptions, setBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import type { ErdBox } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { autoExpandEntities } from './fitBoxes.ts';
import { fitContainers } from './fitContainers.ts';

/** Settings that the properties pane shows with an object but that belong to its box: they are no part of the data. */
const ofBox: readonly string[] = ['color', 'border', 'borderColor', 'fontColor', 'fontSize', 'layer'];

/** How an object is drawn, under the keywords of the properties pane. */
export const getBoxSettings = (
  { layout, options }: Pick<WindowState, 'layout' | 'options'>,
  id: Id,
  diagramId?: Id,
): Readonly<Record<string, unknown>> => {
  const inView = findDiagramView(layout, diagramId)?.entities.find((box) => box.id === id);
  const { erd, decorativeSymbols, erdDefinitions } = layout;
  // The box in the diagram view comes first. Without one, the model's diagram, its symbols and
  // then the lists in `erdDefinitions` are searched.
  const box =
    inView ?? findInLists<ErdBox>([erd, decorativeSymbols, erdDefinitions?.erd, erdDefinitions?.decorativeSymbols], id);
  const { fontStyle } = options.general;
  const isAnnotation = box && !indexById(layout.erd).has(id);
  const usual = isAnnotation ? { layer: erdConfig.decorativeSymbol.rectangle.layer } : fontStyle && { fontStyle };

  // Later parts win: defaults, then options, then what the box has itself. An annotation with a
  // layer of its own shows that one, not the configured default.
  return { ...usual, ...getBoxOptions(layout, id, options.general), ...(box && pick(box, ofBox)) };
};

interface BoxSetting {
  readonly id: Id;
  readonly fieldKeyword: string;
  readonly value: unknown;
  /** Diagram views have colours of their own. */
  readonly diagramId?: Id | undefined;
}

/** Changes how an object is drawn. */
export const changeBoxSetting = ({ id, fieldKeyword, value, diagramId }: BoxSetting): Thunk =>
  function changeBoxSettingAction(dispatch) {
    // Options are kept by object id alone, so `diagramId` plays no part here and the setting holds
    // for each diagram.
    if (!ofBox.includes(fieldKeyword)) {
      dispatch(changeLayout((layout) => setBoxOptions(layout, [id], { [fieldKeyword]: value })));
      // Switching a setting off doesn't lead to a new fit of the entity; other values do.
      if (value !== false) dispatch(autoExpandEntities([id]));
      return;
    }

    const changes = new Map([[id, { [fieldKeyword]: value } as Partial<ErdBox>]]);
    dispatch(changeLayout((layout) => changeBoxes(layout, changes, diagramId)));
    dispatch(fitContainers(diagramId));
  };
