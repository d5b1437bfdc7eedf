/*
 * Builds the dialog for enlarged pictures together with the script that fills it. The script looks
 * for the dialog as soon as it runs, so it has to follow it in the markup. The form's method lets
 * the second button close the dialog without a handler, while type="button" keeps the first from
 * doing so.
 */
import { escapeHtml } from '../../../common/escape.ts';
import type { Outline } from '../outline.ts';

/** Shows a picture in full size above the page. This is the only feature that is missing without scripts. */
export const printViewer = ({ close, openInNewTab }: Outline['words']): string => `<dialog id="temporary-container">
<form method="dialog"><button type="button" id="link">${escapeHtml(openInNewTab)}</button>
<button id="close-window" autofocus>${escapeHtml(close)}</button></form>
<div id="temporary-container-wrapper" tabindex="0"></div>
</dialog>
<script>${script}</script>`;

/**
 * The clicked point is turned into the picture's own coordinates before the dialog opens, and back
 * into the window's through the copy, which may have another size. A key press has no clientX, so
 * nothing is scrolled then. Copies in the dialog aren't within a figure, so a click on them opens
 * nothing.
 */
const script = `
const viewer = document.querySelector('dialog');
const content = viewer.querySelector('#temporary-container-wrapper');
const enlarge = ({ target, clientX, clientY }) => {
  const pictures = [...(target.closest('figure')?.querySelectorAll('svg') ?? [])];
  const [picture] = pictures;
  if (!picture) return;
  const point = new DOMPoint(clientX, clientY).matrixTransform(picture.getScreenCTM().inverse());
  content.replaceChildren(...pictures.map((each) => each.cloneNode(true)));
  viewer.showModal();
  if (clientX === undefined) return;
  // What was clicked is what one wants to read.
  const { x, y } = point.matrixTransform(content.firstChild.getScreenCTM());
  content.scrollTo(x - innerWidth / 2, y - innerHeight / 2);
};
document.addEventListener('click', enlarge);
document.addEventListener('keydown', (event) => {
  if (event.key !== 'Enter' || !event.target.matches('figure')) return;
  event.preventDefault();
  enlarge(event);
});
viewer.querySelector('#link').addEventListener('click', () => {
  const tab = window.open()?.document;
  if (!tab) return;
  tab.title = document.title;
  tab.head.append(...[...document.querySelectorAll('head style')].map((style) => style.cloneNode(true)));
  tab.body.append(...[...content.children].map((picture) => picture.cloneNode(true)));
});
`;
