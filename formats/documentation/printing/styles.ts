/*
 * Holds the style sheets of a document as strings: one for every medium, one for the screen, and
 * one for paper, which a function builds from the title and the paper. They meet through class
 * names and through custom properties: the screen and the paper set --scale, and the common rules
 * for a figure multiply it with --width. The common part has to come first. A media query adds no
 * weight to a selector, so the padding of section.chapter on paper only wins over the common one
 * by standing later. Sizes in rem follow the font of html, so that the smaller print font shrinks
 * them together.
 */
import type { DocumentPaper } from '../request.ts';

// The styles of a document, which is used outside of the application: the light colours and the fonts of the window.

export const commonStyle = `
:root {
  --ink: #192a2c; --second: #506263; --line: #dde5e3; --strong-line: #b9c6c4; --ground: #f1f5f4;
  --accent: #006a64; --key: #85570f;
}
* { box-sizing: border-box; }
html { font: 15px/1.5 "IBM Plex Sans", system-ui, sans-serif; color: var(--ink); background: #fff; }
body, h1, h2, h3, h4, h5, h6, p, figure, dl, dd, pre { margin: 0; }
a { color: var(--accent); text-decoration: none; }
/* Each text runs as its own first letters do, from the right as well. */
:is(p, li, h1, h2, h3, h4, h5, h6, dd, td, pre) { unicode-bidi: plaintext; }
code, pre { font: 0.82rem/1.5 "IBM Plex Mono", ui-monospace, monospace; white-space: pre-wrap; overflow-wrap: anywhere; }

.cover img { display: block; max-width: 16rem; max-height: 4.5rem; }
.cover .subtitle { margin-top: 2rem; color: var(--second); font-size: 1.15rem; }
.cover h1 { font-size: 2.6rem; line-height: 1.15; font-weight: 600; letter-spacing: -0.015em; overflow-wrap: anywhere; }
.cover dl {
  display: grid; grid-template-columns: 8rem minmax(0, 1fr); gap: 0.3rem 1rem;
  margin-top: 1.6rem; padding-top: 1.2rem; border-top: 2px solid var(--accent); overflow-wrap: anywhere;
}
.cover dt { color: var(--second); }

nav h2 { font-size: 1rem; font-weight: 600; }
nav ol { list-style: none; margin: 0; padding: 0; }
nav a { display: flex; gap: 0.55em; padding: 0.12rem 0 0.12rem calc(var(--depth, 0) * 1rem); color: inherit; }
nav .name { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
nav .long { display: flex; min-width: 0; white-space: pre; }
nav .long > :first-child { overflow: hidden; text-overflow: ellipsis; }
nav .chapter { margin-top: 0.7rem; font-weight: 600; }
nav .group { font-weight: 600; }
.number { color: var(--second); font-weight: 400; font-variant-numeric: tabular-nums; }

.documentation-header { font-size: 1rem; line-height: 1.3; font-weight: 600; overflow-wrap: anywhere; }
.documentation-header .number { margin-right: 0.35em; }
.documentation-header .label { color: var(--second); font-weight: 400; }
section { padding-top: 1.6rem; }
section.chapter, section.preface { padding-top: 4rem; }
section.group, section.object { padding-top: 2.8rem; }
.chapter > .documentation-header { font-size: 1.9rem; padding-bottom: 0.5rem; border-bottom: 2px solid var(--accent); }
.group > .documentation-header { font-size: 1.55rem; }
.object > .documentation-header { font-size: 1.3rem; padding-bottom: 0.35rem; border-bottom: 1px solid var(--ink); }
.part > .documentation-header .label { color: inherit; }
.part > .documentation-header .number { font-size: 0.87em; }
section.bare + section { padding-top: 1.1rem; }
section > * + * { margin-top: 0.7rem; }
section > .caption { margin-top: 1.6rem; font-weight: 600; }

.prose { max-width: 46rem; overflow-wrap: anywhere; }
:is(.prose, td) :is(ul, ol) { margin: 0; padding-left: 1.3em; }
:is(.prose, td) > :is(p, ul, ol, pre, table, blockquote) + * { margin-top: 0.5em; }
blockquote { margin: 0; padding-left: 0.8em; border-left: 2px solid var(--strong-line); color: var(--second); }
.listing, .prose pre { padding: 0.8rem 1rem; border-radius: 6px; background: var(--ground); tab-size: 4; }

figure { padding: 0.3rem; border-radius: 6px; background: var(--ground); }
figure:not(.diagram) { width: min(100%, var(--width) * var(--scale, 1) + 0.6rem); }
figure svg { display: block; width: min(100%, var(--width) * var(--scale, 1)); height: auto; margin: auto; }

table { width: 100%; border-collapse: collapse; font-size: 0.92rem; line-height: 1.4; }
th, td { padding: 0.32rem 0.7rem 0.32rem 0; text-align: start; vertical-align: baseline; overflow-wrap: break-word; }
th { border-bottom: 1px solid var(--strong-line); color: var(--second); font-size: 0.82rem; font-weight: 600; }
td { border-bottom: 1px solid var(--line); }
td:first-child { padding-left: calc(min(var(--depth, 0), 8) * 0.9rem + clamp(0, var(--depth, 0) - 8, 8) * 0.35rem); }
.list td { overflow-wrap: anywhere; min-width: 6rem; }
.list th:first-child:nth-last-child(2) { width: 27%; }
.properties, .fields { table-layout: fixed; }
.properties th:first-child { width: 27%; }
.properties td:first-child, .fields td:nth-child(2) { color: var(--second); }
.fields th:first-child { width: 22%; }
.fields th:nth-child(2) { width: 15%; }
.fields th:nth-child(3) { width: 5.5%; }
.fields th:nth-child(4) { width: 8.5%; }
.fields th:nth-child(6) { width: 25%; }
.fields td:nth-child(4) { color: var(--key); font-size: 0.78rem; font-weight: 600; }
.fields .continued > td { padding-bottom: 0; border-bottom: 0; }
.fields .details > td { padding-top: 0.1rem; color: var(--ink); font-size: 0.82rem; }
.details div { display: inline-block; max-width: 100%; margin-right: 1.2em; }
.details div p:first-of-type { display: inline; }
.details i { color: var(--second); font-style: normal; }
`;

/**
 * The side pane folds without a script: the checkbox has to stand directly before the pane, since
 * :checked + looks only at the next sibling. It is transparent instead of display: none, so that
 * the keyboard still reaches it. Sections out of sight aren't laid out and count as 16rem high
 * until they have been drawn once. In the dialog, "safe" keeps the beginning of an oversized
 * picture within reach of the scroll bars, where plain centring would cut it off. The rules for
 * narrow windows repeat selectors from above, and must stay behind them to win.
 */
export const screenStyle = `
@media screen {
  a:hover { text-decoration: underline; }
  :focus-visible, .documentation-layout__checkbox-toggler:focus-visible + * label { outline: 2px solid var(--accent); }
  .documentation-layout { display: flex; align-items: flex-start; }
  .documentation-layout__checkbox-toggler { position: fixed; opacity: 0; pointer-events: none; }
  .documentation-layout__left {
    position: sticky; top: 0; flex: none; width: 20rem; height: 100vh;
    border-right: 1px solid var(--line); background: var(--ground); font-size: 0.9rem;
  }
  .documentation-layout__left-content { height: 100%; padding: 1.2rem; overflow: auto; }
  .documentation-layout__toggler {
    position: absolute; top: 1rem; right: 0.6rem; display: grid; place-content: center; width: 1.8rem; height: 1.8rem;
    border-radius: 4px; background: var(--ground); cursor: pointer;
  }
  .documentation-layout__toggler:hover { background: var(--line); }
  .documentation-layout__toggler::before {
    content: ""; width: 0.5rem; height: 0.5rem; border: solid var(--second); border-width: 0 0 2px 2px; rotate: 45deg;
  }
  :checked + .documentation-layout__left { width: 3rem; }
  :checked + .documentation-layout__left > div { display: none; }
  :checked + .documentation-layout__left > label::before { rotate: 225deg; }
  main { flex: 1; min-width: 0; max-width: 70rem; margin: 0 auto; padding: 3.5rem 3rem 40vh; }
  figure.diagram svg { max-height: 85vh; }
  section { content-visibility: auto; contain-intrinsic-size: auto 16rem; }
  .documentation-header { scroll-margin-top: 1.2rem; }
  .documentation-header:target { color: var(--accent); }
  .listing { max-height: 26rem; overflow: auto; }
  figure { cursor: zoom-in; outline-offset: -2px; }
  figure.tree { --scale: 0.9; }
  dialog { width: 100vw; height: 100vh; max-width: none; max-height: none; padding: 0; border: 0; background: var(--ground); }
  dialog form { position: absolute; top: 1rem; right: 1.8rem; }
  dialog button {
    padding: 0.3rem 0.9rem; border: 1px solid var(--strong-line); border-radius: 5px;
    background: #fff; color: inherit; font: inherit; cursor: pointer;
  }
  dialog > div { display: grid; place-content: safe center; height: 100%; overflow: auto; }
}
@media screen and (max-width: 800px) {
  .documentation-layout { display: block; }
  .documentation-layout__left { position: relative; width: auto; height: 40vh; }
  :checked + .documentation-layout__left { width: auto; height: 3.8rem; }
  main { padding: 2rem 1rem; }
  section:has(> .fields) { overflow-x: auto; }
  .fields { min-width: 42rem; }
}
@media print { .documentation-layout { display: block; } aside, input { display: none; } }
`;

/**
 * The title is cut to 90 units before it is escaped, so that no escape is cut in half. "A-1"
 * becomes "A\2d 1", where the blank ends the number; without it, the 1 would count as a digit of
 * it. A change between named pages begins a new page, so neighbouring sections that are both wide
 * share the landscape page. Heights leave room for a heading: A4 landscape has 210 - 40 = 170mm
 * between its margins, and a diagram there takes at most 140mm. The first section needs
 * !important, since selectors such as section.group weigh more.
 */
export const getPaperStyle = (title: string, paper: DocumentPaper = 'A4'): string => `
@page {
  size: ${paper}; margin: 20mm 18mm 20mm;
  @bottom-left { content: "${toCssText(title.slice(0, 90))}"; ${marginText} }
}
@page cover { @bottom-left { content: none; } }
@page wide { size: ${paper} landscape; }
@media print {
  html { font-size: 9.5pt; print-color-adjust: exact; }
  .cover { page: cover; padding-top: 55mm; break-after: page; }
  .cover h1 { font-size: 3.2rem; }
  nav { break-after: page; }
  nav h2 { padding-bottom: 0.5rem; border-bottom: 2px solid var(--accent); font-size: 1.9rem; }
  nav li { break-inside: avoid; line-height: 1.25; }
  nav .chapter, nav .group { break-after: avoid; }
  nav .name { display: flex; flex: 1; gap: 0.55em; }
  nav .name::after { content: ""; flex: 1; margin-bottom: 0.4em; border-bottom: 1px solid var(--line); }
  nav .page { flex: none; width: 2.5em; text-align: right; }
  section:first-of-type { margin-top: 0 !important; }
  section, section.group, section.object, section.chapter, section.preface, section.bare + section { padding-top: 0; }
  section { margin-top: 1.2rem; }
  section.group, section.object { margin-top: 2.2rem; }
  th, td { padding-block: 0.2rem; }
  section.bare + section { margin-top: 1rem; }
  section.chapter { margin-top: 0; break-before: page; }
  section.wide { page: wide; margin-top: 0; }
  section.wide:not(.bare) + section.wide { margin-top: 2.2rem; }
  .documentation-header, .caption, .continued, section.bare, .prose:has(+ figure) { break-after: avoid; }
  /* With nothing but a description, an object really begins in the next section. */
  section:has(> .documentation-header + .prose:last-child) { break-after: avoid; }
  .documentation-header, .documentation-header + .prose:last-child, tr, figure, .properties.short { break-inside: avoid; }
  /* A page can't end within an inline block: so a tree keeps its heading where the description fills the page. */
  section:has(> .documentation-header + .tree:last-child > svg:only-child) { display: inline-block; width: 100%; }
  pre { font-size: 0.78rem; line-height: 1.35; orphans: 4; widows: 4; }
  figure { --scale: 0.75; }
  figure.tree { --scale: 0.66; }
  figure svg { max-height: 215mm; }
  figure.diagram { padding-top: 1rem; }
  figure.diagram svg { max-height: 175mm; overflow: visible; }
  .wide figure.diagram svg { max-height: 140mm; }
  /* Pages end between the parts of a long tree. */
  figure:has(svg + svg) { padding: 0; break-inside: auto; }
}
`;

/**
 * Font and colour of the title in the bottom margin. The colour is the one of --second, written
 * out, so the two have to be changed together. The constant may stand below getPaperStyle because
 * it is read only when that function runs; a call while this module is still loading, before this
 * line, would throw.
 */
const marginText = 'font: 7.5pt "IBM Plex Sans", sans-serif; color: #506263;';

/** Escapes everything that could end the text or the style sheet. */
const toCssText = (text: string): string =>
  text.replace(/[^\p{L}\p{N}]/gu, (letter) => `\\${letter.codePointAt(0)?.toString(16)} `);
