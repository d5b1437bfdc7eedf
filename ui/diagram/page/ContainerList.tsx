/*
 * Lists the buckets that belong to the diagram and draws a checkbox for each, with one for all of
 * them on top. The ticks are derived from the hidden ids in the store; only whether the list is
 * open is kept here. Each change goes through one function, which clears the selection and then
 * dispatches the full list of ids to hide, not just the difference.
 */
import { useState } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { getContainerColors } from '../../../diagrams/scene/usualColors.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { getHiddenContainers, hideContainers } from '../../editing/diagramViews/hiddenContainers.ts';
import { setSelectedObject } from '../../editing/selection/selectObjects.ts';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';

/** The containers of a diagram, each with a switch that shows it or hides it. */
export const ContainerList = ({ diagramId }: { readonly diagramId: Id | undefined }) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const [isOpen, setOpen] = useState(false);
  const buckets = useWindowState(({ mainModel }) => mainModel.buckets);
  const view = useWindowState(({ mainModel }) => indexById(mainModel.diagramViews).get(diagramId ?? ''));
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const hidden = new Set(useWindowState((state) => getHiddenContainers(state, diagramId)));
  // A view without buckets gives an empty set, and so no list at all. Without a view there is no
  // set, and the filter below lets every bucket through.
  const members = view && new Set(view.buckets);
  const containers = (buckets ?? []).filter(({ id }) => members?.has(id) ?? true);
  // Stands after all the hooks, because React needs them to run in the same order at each render.
  if (!buckets || containers.length === 0) return null;

  // With five containers and two hidden, the button reads 3/5 and the upper checkbox is
  // indeterminate; with none hidden it reads 5.
  const shownCount = containers.filter(({ id }) => !hidden.has(id)).length;
  const title = getTargetText(wording, 'OBJECT___BROWSER_BUCKET');
  // The predicate is asked about every listed container, so a caller must also answer for those it
  // leaves alone. If b of a, b and c is hidden, switching a off dispatches a and b; ticking the
  // checkbox for all dispatches an empty list.
  const hide = (isHidden: (id: Id) => boolean) => {
    // What is out of sight must not be what Delete works on.
    dispatch(setSelectedObject({ category: 'model', path: [] }));
    dispatch(hideContainers(containers.map(({ id }) => id).filter(isHidden), diagramId));
  };

  return (
    <div className="floating container-list" role="group" aria-label={title}>
      <button type="button" className="toolbar-item" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {title}
        <span className="count push">
          {shownCount < containers.length ? `${shownCount}/${containers.length}` : shownCount}
        </span>
        <Icon name="chevronDown" />
      </button>
      {isOpen && (
        <div className="scroll">
          <label className="option">
            <input
              className="check"
              type="checkbox"
              checked={shownCount === containers.length}
              ref={(input) => void (input && (input.indeterminate = shownCount > 0 && shownCount < containers.length))}
              onChange={({ target }) => hide(() => !target.checked)}
            />
            {getTargetText(wording, 'CENTRAL_PANE___ALL')}
          </label>
          {containers.map((container) => (
            <Check
              key={container.id}
              label={
                <>
                  <span className="name">{getObjectName(container, displayName)}</span>
                  <span className="swatch push" style={{ background: getContainerColors(buckets).get(container.id) }} />
                </>
              }
              title={getObjectName(container, displayName)}
              value={!hidden.has(container.id)}
              onChange={(isShown) => hide((id) => (id === container.id ? !isShown : hidden.has(id)))}
            />
          ))}
        </div>
      )}
    </div>
  );
};
