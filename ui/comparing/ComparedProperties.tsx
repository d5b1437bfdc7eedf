/*
 * Shows the properties of the chosen object, line by line, in the same columns as the trees. The
 * row and the merged item, if there is one, are turned into tabs of lines; then one tab is picked
 * and its lines are filtered. What is known about conflicts, open decisions and deviations is
 * worked out once for the row and passed to the lines as flags. The chosen tab and the filter are
 * local state, so they carry over when another object is chosen while the pane stays.
 */
import { useMemo, useState } from 'react';
import { getText } from '../../config/texts/getText.ts';
import type { Comparison } from '../../compare/visual/comparison.ts';
import { useWindowState } from '../frame/hooks.tsx';
import { TabStrip } from '../frame/panes/TabStrip.tsx';
import { MarkSign } from './MarkSign.tsx';
import { Check } from '../look/Check.tsx';
import { ResizeGrip } from '../look/ResizeGrip.tsx';
import type { ShownFile } from './comparing.ts';
import { isAmong, listConflicts, listUndecided } from './conflicts.ts';
import { findDeviation } from './deviations.ts';
import { findStoredItem, getMergedItem } from './mergedItem.ts';
import { getMerged } from './mergeShown.ts';
import { getPropertyTabs, isDifferent } from './propertyLines.ts';
import { PropertyLineView } from './PropertyLineView.tsx';
import type { Column } from './rowMarks.ts';
import type { ShownRow } from './shownRows.ts';

interface ComparedPropertiesProps {
  readonly file: ShownFile & { readonly comparison: Comparison };
  readonly shown: ShownRow;
  readonly columns: readonly Column[];
  /** The height of the pane, or its width where it stands beside the trees. */
  readonly size: number | undefined;
  readonly isBeside: boolean;
  readonly onResize: (size: number) => void;
}

/** The properties of the chosen object in the same columns. Each that differs can be decided by itself. */
export const ComparedProperties = ({ file, shown, columns, size, isBeside, onResize }: ComparedPropertiesProps) => {
  const { comparison, decisions, showsDeviations } = file;
  const { row } = shown;
  // Undefined while there is no merged model, in which case the tabs are built from the two sides
  // alone.
  const model = getMerged(file)?.model;
  const item = getMergedItem({ comparison, decisions, merged: model }, shown);
  // True when at least one side lacks the object and the merged result has none either. An object
  // present on both sides is not missing, even without a merged item.
  const isMissing = !(row.left && row.right) && !item;
  // The empty object stands for "no deviations", so the lines can look up their key without a
  // check. Just the part before the first slash counts: a line with the key "a/b/c" is marked as
  // own when the deviation has "a".
  const deviation = (showsDeviations && findDeviation(shown, 'right')) || {};
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const [onlyDifferences, setOnlyDifferences] = useState(true);
  const [chosen, setChosen] = useState('');
  // The lines of the merged column need both the model and the item, so one without the other
  // counts as none.
  const mergedItem = model && item;
  // Building the tabs is kept apart from the filter and the choice of tab, so pressing either
  // doesn't build them again.
  const tabs = useMemo(() => {
    const merged = mergedItem && { model, item: mergedItem, stored: findStoredItem(model, decisions, shown) };
    return getPropertyTabs({ comparison, row, displayName, merged });
  }, [comparison, row, displayName, model, mergedItem, decisions, shown]);
  const different = tabs.filter(({ lines }) => lines.some(({ difference }) => difference));
  // A chosen tab wins if this object has it. Otherwise the first tab with a difference is shown,
  // and failing that the first of them: with tabs A, B and C and a difference in B alone, B opens.
  // The chosen name is kept meanwhile, and applies again for the next object that has such a tab.
  const tab = tabs.find(({ name }) => name === chosen) ?? different[0] ?? tabs[0];
  // The filter is overruled where it would be of no use: for an object that exists on one side,
  // and for one whose tabs show no difference at all.
  const showsAll = !onlyDifferences || !(row.left && row.right) || different.length === 0;
  const conflicts = listConflicts(file, row);
  const undecided = listUndecided(file, row);
  // The filter is given the whole list of the tab besides the line, so whether a line stays can
  // depend on its neighbours.
  const lines = (tab?.lines ?? []).filter((line) => showsAll || isDifferent(line, tab?.lines ?? []));

  return (
    <section className="compared-properties" style={{ flexBasis: size }}>
      <ResizeGrip label={getText('MAIN_MENU___PROPERTIES_PANE')} size={size} isBeside={isBeside} onResize={onResize} />
      <div className="band">
        <TabStrip
          names={tabs.map(({ name }) => name)}
          shown={tab?.name ?? ''}
          marked={different.map(({ name }) => name)}
          mark={<MarkSign mark="modified" />}
          onShow={setChosen}
        />
        <span className="push" />
        <Check
          label={getText('MODEL_COMPARISON_VIEW__SHOW_ONLY_DIFFERENCES_PROPERTIES')}
          value={onlyDifferences}
          onChange={setOnlyDifferences}
        />
      </div>
      <div className="scroll" role="tabpanel" tabIndex={0} aria-label={tab?.name}>
        {lines.map((line) => (
          <PropertyLineView
            key={line.key}
            line={line}
            row={row}
            columns={columns}
            decisions={decisions}
            isMissing={isMissing}
            isConflict={conflicts.includes(line.key)}
            isUndecided={line.difference !== undefined && isAmong(undecided, line.difference)}
            isOwn={Object.hasOwn(deviation, line.key.replace(/\/.*/, ''))}
          />
        ))}
        {lines.length === 0 && <p className="secondary">{getText('PROPERTIES_PANE___NO_PROPERTIES')}</p>}
      </div>
    </section>
  );
};
