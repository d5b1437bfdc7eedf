import { useMemo, useState, type KeyboardEvent } from 'react';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import type { ComparedRow, Comparison } from '../../compare/visual/comparison.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { Icon } from '../look/Icon.tsx';
import type { ShownFile } from './comparing.ts';
import { getPropertySide, pressPropertyBox } from './decide.ts';
import { MarkSign } from './MarkSign.tsx';
import { getPropertyTabs, type PropertyLine } from './propertyLines.ts';
import type { Column } from './rowMarks.ts';
import { ResizeGrip } from './ResizeGrip.tsx';
import { SideBox } from './SideBox.tsx';

interface ComparedPropertiesProps {
  readonly file: ShownFile & { readonly comparison: Comparison };
  readonly row: ComparedRow;
  readonly columns: readonly Column[];
  /** Its height, or its width where it stands beside the trees. */
  readonly size: number | undefined;
  readonly isBeside: boolean;
  readonly onResize: (size: number) => void;
}

const say = (key: TextKey) => getText(undefined, key);

/** The properties of the chosen object in the same columns. Each that differs can be decided by itself. */
export const ComparedProperties = ({ file, row, columns, size, isBeside, onResize }: ComparedPropertiesProps) => {
  const { comparison, decisions } = file;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const [onlyDifferences, setOnlyDifferences] = useState(true);
  const [chosen, setChosen] = useState('');
  const tabs = useMemo(() => getPropertyTabs({ comparison, row, displayName }), [comparison, row, displayName]);
  const different = tabs.filter(({ lines }) => lines.some(({ difference }) => difference));
  const tab = tabs.find(({ name }) => name === chosen) ?? different[0] ?? tabs[0];
  const showsAll = !onlyDifferences || !(row.left && row.right) || different.length === 0;
  const lines = (tab?.lines ?? []).filter((line) => showsAll || isDifferent(line, tab?.lines ?? []));

  return (
    <section className="compared-properties" style={{ flexBasis: size }}>
      <ResizeGrip size={size} isBeside={isBeside} onResize={onResize} />
      <div className="band">
        <PropertyTabs
          names={tabs.map(({ name }) => name)}
          shown={tab?.name ?? ''}
          marked={different.map(({ name }) => name)}
          onShow={setChosen}
        />
        <span className="push" />
        <Check
          label={say('MODEL_COMPARISON_VIEW__SHOW_ONLY_DIFFERENCES_PROPERTIES')}
          value={onlyDifferences}
          onChange={setOnlyDifferences}
        />
      </div>
      <div className="scroll" role="tabpanel" tabIndex={0} aria-label={tab?.name}>
        {lines.map((line) => (
          <PropertyLineView key={line.key} line={line} row={row} columns={columns} decisions={decisions} />
        ))}
        {lines.length === 0 && <p className="secondary">{say('PROPERTIES_PANE___NO_PROPERTIES')}</p>}
      </div>
    </section>
  );
};

/** A heading stays with what it gathers, and a new index with all that it says. */
const isDifferent = (line: PropertyLine, lines: readonly PropertyLine[]): boolean =>
  lines.some(
    ({ key, difference }) =>
      difference &&
      (key === line.key ||
        key.startsWith(`${line.key}/`) ||
        (oneSided.has(difference.type) && line.key.startsWith(`${key}/`))),
  );

const oneSided: ReadonlySet<string> = new Set(['added', 'deleted']);

interface PropertyLineProps extends Pick<ShownFile, 'decisions'>, Pick<ComparedPropertiesProps, 'row' | 'columns'> {
  readonly line: PropertyLine;
}

const PropertyLineView = ({ line, row, columns, decisions }: PropertyLineProps) => {
  const dispatch = useWindowDispatch();
  const { key, name, depth, isHeading, left, right, difference } = line;
  const taken = difference && getPropertySide(decisions, row, key);
  const values: Readonly<Record<Column, string>> = {
    left,
    right,
    merged: taken === 'left' ? left : taken === 'both' ? [left, right].join(', ') : right || (difference ? '' : left),
  };
  const canDecide = difference && columns.includes('merged') && row.left && row.right;
  const getBox = (side: 'left' | 'right') =>
    canDecide && (
      <SideBox
        side={side}
        isTaken={taken === side || taken === 'both'}
        isMixed={false}
        whyNot={difference.decidedBy && say('PROPERTIES_PANE___COMPARE_CHECKBOX_DISABLED_REASON')}
        onPress={() => dispatch(pressPropertyBox(row, difference, side))}
      />
    );
  return (
    <div className="property-line" data-mark={difference?.type} data-heading={isHeading}>
      {columns.map((column) => (
        <div key={column} className="compared-cell">
          {column === 'right' && (getBox('right') || <span className="side-box" data-side="right" />)}
          {column === 'left' && (
            <span className="property-name" title={name} style={{ paddingLeft: depth * 14 }}>
              {difference && <MarkSign mark={difference.type} />}
              <span className="name">{name}</span>
            </span>
          )}
          {!isHeading && (
            <span className="name" title={values[column]}>
              {values[column]}
            </span>
          )}
          {column === 'right' && difference?.isIncompatible && (
            <span className="row-error" title={say('MODEL_COMPARISON_VIEW__INCOMPATIBILITY_TYPES')}>
              <Icon name="triangleAlert" />
              {say('MODEL_COMPARISON_VIEW__INCOMPATIBILITY_TYPES')}
            </span>
          )}
          {column === 'left' && getBox('left')}
        </div>
      ))}
    </div>
  );
};

interface PropertyTabsProps {
  readonly names: readonly string[];
  readonly shown: string;
  /** Those with a difference. */
  readonly marked: readonly string[];
  readonly onShow: (name: string) => void;
}

const PropertyTabs = ({ names, shown, marked, onShow }: PropertyTabsProps) => {
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const next = step && names[(names.indexOf(shown) + step + names.length) % names.length];
    if (next === undefined || next === 0) return;
    event.preventDefault();
    onShow(next);
    const strip = event.currentTarget;
    requestAnimationFrame(() => strip.querySelector<HTMLElement>('[aria-selected="true"]')?.focus());
  };
  return (
    <div className="tabs" role="tablist" onKeyDown={pressKey}>
      {names.map((name) => (
        <button
          type="button"
          key={name}
          className="tab"
          role="tab"
          aria-selected={name === shown}
          tabIndex={name === shown ? 0 : -1}
          onClick={() => onShow(name)}
        >
          {name}
          {marked.includes(name) && <MarkSign mark="modified" />}
        </button>
      ))}
    </div>
  );
};
