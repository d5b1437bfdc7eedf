/*
 * Shows the controls beside the preview and passes on what changes in them. Diagram, names, zoom
 * and pages go to the dialog through onChoose and hold for this print; paper, layout, header and
 * footer go to the store. Zoom and pages are shown as the job has them, so the person sees what is
 * in use even before choosing anything. Controls that need the job are absent until there is one.
 */
import type { ReactNode } from 'react';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { getDiagramKey } from '../../diagrams/diagramName.ts';
import { writePageRanges } from '../../diagrams/print/pageRanges.ts';
import type { Paper } from '../../diagrams/print/paper.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { Dropdown } from '../look/Dropdown.tsx';
import type { ChoiceProps } from '../look/Choice.tsx';
import type { PrintChoice, PrintJob } from './printJob.ts';
import { printSettingsChanged } from './printSettings.ts';
import type { PrintedDiagram, PrintSource } from './sources.ts';

/** What holds for this print only. */
export interface Chosen extends Pick<PrintChoice, 'zoom' | 'pageRanges'> {
  /**
   * Must be one of the objects listed in the sources, since Settings finds its source by identity.
   */
  readonly diagram: PrintedDiagram;
  readonly displayName: NameKind;
}

interface SettingsProps {
  readonly sources: readonly PrintSource[];
  readonly chosen: Chosen;
  /**
   * Nothing while the diagram is being drawn, and after that has failed.
   */
  readonly job: PrintJob | undefined;
  readonly onChoose: (change: Partial<Chosen>) => void;
}

/**
 * The choices appear in the order in which the texts are written, and the type asks for a text for
 * each value.
 */
const toChoices = <Value extends string>(texts: Readonly<Record<Value, TextKey>>) =>
  (Object.keys(texts) as Value[]).map((value) => [value, getText<TextKey>(texts[value])] as const);

const pageSizes = toChoices<Paper['pageSize']>({
  A0: 'MODAL_WINDOW___A0',
  A1: 'MODAL_WINDOW___A1',
  A2: 'MODAL_WINDOW___A2',
  A3: 'MODAL_WINDOW___A3',
  A4: 'MODAL_WINDOW___A4',
  Letter: 'MODAL_WINDOW___LETTER',
  Tabloid: 'MODAL_WINDOW___TABLOID',
  Ledger: 'MODAL_WINDOW___LEDGER',
});
const layouts = toChoices({ portrait: 'MODAL_WINDOW___PORTRAIT', landscape: 'MODAL_WINDOW___LANDSCAPE' });
const nameKinds = toChoices({
  business: 'MODAL_WINDOW___PRINT_BUSINESS_NAMES',
  technical: 'MODAL_WINDOW___PRINT_TECHNICAL_NAMES',
});
/**
 * The value is the scale as text: 33 becomes "0.33". It has to equal String(job.zoom) to be shown
 * as selected, and Number turns it back into the scale.
 */
const zooms = [10, 25, 33, 50, 67, 75, 100, 125, 150, 200, 300, 400].map(
  (zoom) => [String(zoom / 100), `${zoom}%`] as const,
);
/**
 * Fitting needs a sheet to fit. For an image, planPrint takes 1 in place of "fit".
 */
const zoomsOnPaper = [...toChoices({ fit: 'MODAL_WINDOW___PRINT_FIT' }), ...zooms];

export const Settings = ({ sources, chosen, job, onChoose }: SettingsProps) => {
  const source = sources.find(({ diagrams }) => diagrams.includes(chosen.diagram));
  // If no diagram is found, nothing changes. Otherwise zoom and names stay as chosen, and the page
  // ranges are dropped.
  const show = (diagram: PrintedDiagram | undefined) => diagram && onChoose({ diagram });

  // Another source starts with its first diagram. The second list is for diagrams that have a
  // diagramId, to choose among those of the same source. A high-resolution PDF has no zoom
  // control, because planPrint fits it whatever was chosen.
  return (
    <div className="modal-side">
      <Select
        label={getText('MODAL_WINDOW___DIAGRAM')}
        value={source?.key ?? ''}
        choices={sources.map(({ key, label }) => [key, label])}
        onChange={(value) => show(sources.find(({ key }) => key === value)?.diagrams[0])}
        isFirst
      />
      {source && chosen.diagram.diagramId && (
        <Select
          label={`${source.label}:`}
          value={getDiagramKey(chosen.diagram)}
          choices={source.diagrams.map((diagram) => [getDiagramKey(diagram), diagram.name])}
          onChange={(value) => show(source.diagrams.find((diagram) => getDiagramKey(diagram) === value))}
        />
      )}
      <Select
        label={getText('MODAL_WINDOW___PRINT_NAMES')}
        value={chosen.displayName}
        choices={nameKinds}
        onChange={(displayName) => onChoose({ displayName })}
      />
      {job && job.outputFormat !== 'highResolutionPdf' && (
        <Select
          label={getText('MODAL_WINDOW___ZOOM')}
          value={String(job.zoom)}
          choices={job.pages ? zoomsOnPaper : zooms}
          onChange={(zoom) => onChoose({ zoom: zoom === 'fit' ? zoom : Number(zoom) })}
        />
      )}
      {job?.pages && <PaperSettings job={job} onChoose={onChoose} />}
    </div>
  );
};

const PaperSettings = ({ job, onChoose }: Pick<SettingsProps, 'onChoose'> & { readonly job: PrintJob }) => {
  const dispatch = useWindowDispatch();
  const changePaper = (change: Partial<Paper>) => {
    // The new paper goes to the store, and the empty change then drops the typed page ranges: on
    // other paper, page 3 shows another part of the diagram.
    dispatch(printSettingsChanged(change));
    onChoose({});
  };

  // The field for pages keeps the text as typed, even when it is empty; only without typed ranges
  // does it list the chosen pages. Header and footer go straight to the store, so that typing
  // there leaves the page ranges alone.
  return (
    <>
      <Select
        label={getText('MODAL_WINDOW___PAPER_SIZE')}
        value={job.pageSize}
        choices={pageSizes}
        onChange={(pageSize) => changePaper({ pageSize })}
      />
      <Select
        label={getText('MODAL_WINDOW___LAYOUT')}
        value={job.layout}
        choices={layouts}
        onChange={(layout) => changePaper({ layout })}
      />
      {job.outputFormat === 'pdf' && (
        <Row label={`${getText('MODAL_WINDOW___PAGES_TO_PRINT')}:`}>
          <input
            className="input"
            value={job.pageRanges ?? writePageRanges(job.chosenPages)}
            aria-invalid={job.chosenPages.length === 0 && !job.isTooLarge}
            onChange={({ target }) => onChoose({ pageRanges: target.value })}
          />
        </Row>
      )}
      {margins.map(([key, text]) => (
        <Row key={key} label={getText(text)}>
          <input
            className="input"
            value={job[key]}
            placeholder={getText('MODAL_WINDOW___PRINT_MARGIN_EXAMPLE')}
            onChange={({ target }) => dispatch(printSettingsChanged({ [key]: target.value }))}
          />
        </Row>
      ))}
    </>
  );
};

/**
 * Each key names both the field of the job that is shown and the setting that is changed.
 */
const margins = [
  ['header', 'MODAL_WINDOW___PRINT_HEADER'],
  ['footer', 'MODAL_WINDOW___PRINT_FOOTER'],
] as const;

/**
 * The label encloses its control, which ties the two together without an id.
 */
const Row = ({ label, children }: { readonly label: string; readonly children: ReactNode }) => (
  <label className="print-setting">
    <span className="secondary name">{label}</span>
    {children}
  </label>
);

interface SelectProps<Value extends string> extends ChoiceProps<Value> {
  readonly isFirst?: boolean;
}

/** Shown even with one choice, since it says what is printed. */
const Select = <Value extends string>({ label, value, choices, onChange, isFirst }: SelectProps<Value>) => (
  <Row label={label}>
    <Dropdown value={value} choices={choices} data-autofocus={isFirst} onChange={onChange} />
  </Row>
);
