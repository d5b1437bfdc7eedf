/*
 * Lets a person choose a diagram and how to print it, shows a preview and starts the print. The
 * source is read from the window's state when the dialog opens. Choices for this print live in
 * local state, while format and paper live in the store. A drawing is made in slices from the
 * source, the diagram and the kind of names; planPrint then turns drawing and choices into the job
 * that the settings, the preview, the status text and printDiagram share. A new zoom, format or
 * page choice needs only a new plan, not a new drawing.
 */
import { useEffect, useMemo, useState } from 'react';
import { createBreather, inSlices } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { hasUnplacedDefinitions, withDefinitionsPlaced } from '../../diagrams/definitions/placeDefinitions.ts';
import { getDiagramKey, type DiagramName } from '../../diagrams/diagramName.ts';
import { getDrawingInSlices, type Drawing } from '../../diagrams/drawing.ts';
import { themes, withGround } from '../../diagrams/paint/theme.ts';
import type { DiagramSource } from '../../diagrams/scene/diagramContent.ts';
import { getColorText } from '../../diagrams/scene/sceneBoxes.ts';
import { findDiagramInFront } from '../editing/diagramViews/diagramInFront.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import { getHiddenContainers } from '../editing/diagramViews/hiddenContainers.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowState, useWindowStore } from '../frame/hooks.tsx';
import { Choice } from '../look/Choice.tsx';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { drawPng } from './drawPng.tsx';
import { Preview } from './Preview.tsx';
import { printDiagram } from './printDiagram.ts';
import { planPrint, type PrintJob } from './printJob.ts';
import { printSettingsChanged } from './printSettings.ts';
import { Settings, type Chosen } from './Settings.tsx';
import { listPrintSources } from './sources.ts';
import './printing.css';

const formats = [
  ['pdf', getText('MODAL_WINDOW___PRINT_PDF')],
  ['highResolutionPdf', getText('MODAL_WINDOW___PRINT_PDF_HIGH_RES')],
  ['png', getText('MODAL_WINDOW___PRINT_PNG')],
  ['svg', getText('MODAL_WINDOW___PRINT_SVG')],
] as const;

export const PrintDialog = ({ onAnswer }: DialogProps<undefined, void>) => {
  const { dispatch, getState } = useWindowStore();
  const settings = useWindowState(({ print }) => print);
  // The state is read at the first render only. So the source and the listed diagrams keep their
  // identity, on which the effects below and the search in Settings depend.
  const [{ source: stored, sources, theme, first }] = useState(() => begin(getState()));
  const [chosen, setChosen] = useState(first);
  const { diagram, displayName } = chosen;
  const source = usePlacedBoxes(stored, diagram);
  const { drawing, isDrawing } = useDrawing(source, diagram, displayName);
  const choice = drawing && { ...settings, ...chosen, drawing };
  // The plan is spread after the choice, so that its zoom replaces the chosen one, which may be
  // undefined. The job thus holds the zoom that is in use.
  const job: PrintJob | undefined = choice && { ...choice, ...planPrint(choice), name: diagram.name, theme };
  // An image has no pages, so only a print on paper needs a chosen one. onSubmit tests this too,
  // not just the button.
  const isReady =
    job !== undefined && !job.drawing.isEmpty && !job.isTooLarge && (!job.pages || job.chosenPages.length > 0);
  // A change that divides the diagram into other pages chooses all of them again.
  const choose = (change: Partial<Chosen>) => setChosen({ ...chosen, pageRanges: undefined, ...change });

  return (
    <Modal
      title={getText('MODAL_WINDOW___PRINT')}
      width={1080}
      onCancel={onAnswer}
      onSubmit={() => isReady && void dispatch(printDiagram(job, drawPng))}
      footer={
        <ModalButtons action={getText('MODAL_WINDOW___PRINT_TO')} isReady={isReady} onCancel={onAnswer}>
          <span className="print-format">
            <Choice
              label={getText('MODAL_WINDOW___PRINT_FORMAT')}
              value={settings.outputFormat}
              choices={formats}
              onChange={(outputFormat) => {
                dispatch(printSettingsChanged({ outputFormat }));
                // The empty change still has an effect: choose drops the typed page ranges, which
                // belonged to the pages of the former format.
                choose({});
              }}
            />
          </span>
          <span className={job?.isTooLarge ? 'message' : 'secondary'} role="status">
            {job && !job.drawing.isEmpty && describe(job)}
          </span>
        </ModalButtons>
      }
    >
      <div className="modal-body printing">
        <Settings sources={sources} chosen={chosen} job={job} onChoose={choose} />
        <div className="print-preview">
          {job && !job.drawing.isEmpty ? (
            <Preview job={job} onChoosePages={(pageRanges) => choose({ pageRanges })} />
          ) : isDrawing ? (
            <progress aria-label={diagram.name} />
          ) : (
            <p className="placeholder">
              {getText(job ? 'MODAL_WINDOW___PRINT_NO_CONTENT_PLACEHOLDER' : 'MODAL_WINDOW___PRINT_ERROR')}
            </p>
          )}
        </div>
      </div>
    </Modal>
  );
};

/**
 * Gives the stored source at once and replaces it when the definitions are placed. The new source
 * is another object, so useDrawing then draws again.
 */
const usePlacedBoxes = (stored: DiagramSource, { kind }: DiagramName): DiagramSource => {
  const [source, setSource] = useState(stored);
  useEffect(() => {
    if (kind === 'definitions' && hasUnplacedDefinitions(stored)) void withDefinitionsPlaced(stored).then(setSource);
  }, [kind, stored]);
  return source;
};

/**
 * A result with the request that it answers, so that a render can tell whether it is still the
 * current one.
 */
interface Drawn {
  readonly request: readonly unknown[];
  /** Nothing when it failed. */
  readonly drawing: Drawing | undefined;
}

/** Nothing until it is drawn: a large diagram takes a while, in which the dialog answers. */
const useDrawing = (source: DiagramSource, diagram: Chosen['diagram'], displayName: Chosen['displayName']) => {
  const { dispatch } = useWindowStore();
  // Serves as an identity: the array is a new object when one of the three inputs changes. Nothing
  // reads its contents.
  const request = useMemo(() => [source, diagram, displayName], [source, diagram, displayName]);
  const [drawn, setDrawn] = useState<Drawn>();
  useEffect(() => {
    const leaving = new AbortController();
    // A drawing that was overtaken can still settle, and must not replace the newer one.
    void dispatch(tryDrawing(source, { diagram, displayName }, leaving.signal)).then(
      (drawing) => leaving.signal.aborted || setDrawn({ request, drawing }),
    );
    return () => leaving.abort();
  }, [dispatch, request, source, diagram, displayName]);
  // Compared while rendering, so the old drawing is gone in the very render that brings a new
  // choice, before the effect has started the next one. When this is false and there is no
  // drawing, the drawing failed, and the dialog says so.
  const isDrawing = drawn?.request !== request;
  return { drawing: isDrawing ? undefined : drawn.drawing, isDrawing };
};

/** The diagram in front is offered first. Paper is white, whatever the window looks like. */
const begin = (state: WindowState) => {
  const source = getDiagramSource(state);
  const sources = listPrintSources(source.target, source.model);
  const diagrams = sources.flatMap((each) => each.diagrams);
  const inFront = findDiagramInFront(state);
  // Matched by key, not by identity. If no diagram is in front, or the one in front isn't listed,
  // the first listed one is taken.
  const diagram = diagrams.find((each) => inFront && getDiagramKey(each) === getDiagramKey(inFront)) ?? diagrams[0];
  if (!diagram) throw new Error('Every model has a diagram');

  const first: Chosen = { diagram, displayName: source.options.namingConvention.displayName };
  const theme = withGround(themes.light, getColorText(source.layout.erdBackgroundColor) ?? '#ffffff');
  return { source, sources, theme, first };
};

const tryDrawing = (
  source: DiagramSource,
  { diagram, displayName }: Chosen,
  signal: AbortSignal,
): Thunk<Promise<Drawing | undefined>> =>
  async function tryDrawingAction(_dispatch, getState, { host }) {
    // Failures end as undefined, so useDrawing needs no catch: after an abort silently, otherwise
    // with an entry in the log.
    try {
      const hiddenContainers = getHiddenContainers(getState(), diagram.diagramId);
      // Boxes are refitted only if the names differ in kind from the model's own, since other
      // names can need other room. For the drawing, the naming convention holds nothing but the
      // chosen kind.
      const drawing = getDrawingInSlices({
        ...source,
        ...diagram,
        hiddenContainers,
        refitsBoxes: displayName !== source.options.namingConvention.displayName,
        options: { ...source.options, namingConvention: { displayName } },
      });
      return await inSlices(drawing, createBreather(signal));
    } catch (error) {
      if (signal.aborted) return undefined;
      host.main.push('log:write', {
        kind: 'error',
        title: 'Error while printing diagram',
        data: { error: toPlainError(error) },
      });
      return undefined;
    }
  };

const describe = ({ pages, chosenPages, size, scale, isTooLarge }: PrintJob): string => {
  // This has to come first: a job on paper that is too large still has pages, but none chosen, and
  // would be described as 0 pages.
  if (isTooLarge) return getText('MODAL_WINDOW___PRINT_TOO_LARGE');
  if (!pages) return getText('MODAL_WINDOW___PRINT_PIXELS', { ...size });

  // With 3 columns, 2 rows, pages 1, 2 and 5 chosen and a scale of 0.5, this gives chosen 3, count
  // 6 and zoom 50. The text for one page depends on the count and not on how many are chosen.
  const counts = { chosen: chosenPages.length, count: pages.columns * pages.rows, zoom: Math.round(100 * scale) };
  return getText(counts.count === 1 ? 'MODAL_WINDOW___PRINT_ONE_PAGE' : 'MODAL_WINDOW___PRINT_PAGE_COUNT', counts);
};
