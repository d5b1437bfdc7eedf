/*
 * Bundles the icons as SVG source text and draws them inline. The "?raw" suffix makes each import
 * a string instead of an address, so an icon needs no request of its own and can take its look
 * from the page's styles. The keys of the table are also the names that the type allows, so a new
 * icon needs both an import and an entry there. Icon finds the text by name, or takes the one a
 * feature brings along, and shapesOf cuts the outer element off so that Icon can supply its own.
 */
import activity from 'lucide-static/icons/activity.svg?raw';
import arrowDownAZ from 'lucide-static/icons/arrow-down-a-z.svg?raw';
import arrowLeftRight from 'lucide-static/icons/arrow-left-right.svg?raw';
import atom from 'lucide-static/icons/atom.svg?raw';
import betweenHorizontalStart from 'lucide-static/icons/between-horizontal-start.svg?raw';
import blocks from 'lucide-static/icons/blocks.svg?raw';
import bookOpen from 'lucide-static/icons/book-open.svg?raw';
import check from 'lucide-static/icons/check.svg?raw';
import chevronDown from 'lucide-static/icons/chevron-down.svg?raw';
import chevronLeft from 'lucide-static/icons/chevron-left.svg?raw';
import chevronRight from 'lucide-static/icons/chevron-right.svg?raw';
import chevronUp from 'lucide-static/icons/chevron-up.svg?raw';
import chevronsDownUp from 'lucide-static/icons/chevrons-down-up.svg?raw';
import chevronsUpDown from 'lucide-static/icons/chevrons-up-down.svg?raw';
import circleCheck from 'lucide-static/icons/circle-check.svg?raw';
import circleDot from 'lucide-static/icons/circle-dot.svg?raw';
import circlePlay from 'lucide-static/icons/circle-play.svg?raw';
import circleX from 'lucide-static/icons/circle-x.svg?raw';
import contrast from 'lucide-static/icons/contrast.svg?raw';
import copy from 'lucide-static/icons/copy.svg?raw';
import database from 'lucide-static/icons/database.svg?raw';
import databaseZap from 'lucide-static/icons/database-zap.svg?raw';
import ellipsis from 'lucide-static/icons/ellipsis.svg?raw';
import equal from 'lucide-static/icons/equal.svg?raw';
import eye from 'lucide-static/icons/eye.svg?raw';
import file from 'lucide-static/icons/file.svg?raw';
import fileInput from 'lucide-static/icons/file-input.svg?raw';
import filePlus2 from 'lucide-static/icons/file-plus-2.svg?raw';
import fileText from 'lucide-static/icons/file-text.svg?raw';
import folder from 'lucide-static/icons/folder.svg?raw';
import folderOpen from 'lucide-static/icons/folder-open.svg?raw';
import folderPlus from 'lucide-static/icons/folder-plus.svg?raw';
import hand from 'lucide-static/icons/hand.svg?raw';
import hardDrive from 'lucide-static/icons/hard-drive.svg?raw';
import house from 'lucide-static/icons/house.svg?raw';
import info from 'lucide-static/icons/info.svg?raw';
import keyRound from 'lucide-static/icons/key-round.svg?raw';
import layers from 'lucide-static/icons/layers.svg?raw';
import layoutGrid from 'lucide-static/icons/layout-grid.svg?raw';
import lifeBuoy from 'lucide-static/icons/life-buoy.svg?raw';
import link2 from 'lucide-static/icons/link-2.svg?raw';
import listFilter from 'lucide-static/icons/list-filter.svg?raw';
import maximize from 'lucide-static/icons/maximize.svg?raw';
import minus from 'lucide-static/icons/minus.svg?raw';
import pin from 'lucide-static/icons/pin.svg?raw';
import pipette from 'lucide-static/icons/pipette.svg?raw';
import plus from 'lucide-static/icons/plus.svg?raw';
import redo2 from 'lucide-static/icons/redo-2.svg?raw';
import replaceAll from 'lucide-static/icons/replace-all.svg?raw';
import replace from 'lucide-static/icons/replace.svg?raw';
import save from 'lucide-static/icons/save.svg?raw';
import refreshCw from 'lucide-static/icons/refresh-cw.svg?raw';
import search from 'lucide-static/icons/search.svg?raw';
import shapes from 'lucide-static/icons/shapes.svg?raw';
import spline from 'lucide-static/icons/spline.svg?raw';
import squareArrowOutUpRight from 'lucide-static/icons/square-arrow-out-up-right.svg?raw';
import squareDashed from 'lucide-static/icons/square-dashed.svg?raw';
import stickyNote from 'lucide-static/icons/sticky-note.svg?raw';
import table2 from 'lucide-static/icons/table-2.svg?raw';
import trash2 from 'lucide-static/icons/trash-2.svg?raw';
import triangleAlert from 'lucide-static/icons/triangle-alert.svg?raw';
import undo2 from 'lucide-static/icons/undo-2.svg?raw';
import waypoints from 'lucide-static/icons/waypoints.svg?raw';
import workflow from 'lucide-static/icons/workflow.svg?raw';
import x from 'lucide-static/icons/x.svg?raw';
import zoomIn from 'lucide-static/icons/zoom-in.svg?raw';
import zoomOut from 'lucide-static/icons/zoom-out.svg?raw';

/** Each icon names one kind of object or one command, everywhere the same. */
const drawings = {
  activity,
  arrowDownAZ,
  arrowLeftRight,
  atom,
  betweenHorizontalStart,
  blocks,
  bookOpen,
  check,
  chevronDown,
  chevronLeft,
  chevronRight,
  chevronUp,
  chevronsDownUp,
  chevronsUpDown,
  circleCheck,
  circleDot,
  circlePlay,
  circleX,
  contrast,
  copy,
  database,
  databaseZap,
  ellipsis,
  equal,
  eye,
  file,
  fileInput,
  filePlus2,
  fileText,
  folder,
  folderOpen,
  folderPlus,
  hand,
  hardDrive,
  house,
  info,
  keyRound,
  layers,
  layoutGrid,
  lifeBuoy,
  link2,
  listFilter,
  maximize,
  minus,
  pin,
  pipette,
  plus,
  redo2,
  replace,
  replaceAll,
  save,
  refreshCw,
  search,
  shapes,
  spline,
  squareArrowOutUpRight,
  squareDashed,
  stickyNote,
  table2,
  trash2,
  triangleAlert,
  undo2,
  waypoints,
  workflow,
  x,
  zoomIn,
  zoomOut,
};

/** One of these, or a feature's own: `{ drawing }`, imported from "lucide-static/icons/….svg?raw" as above. */
export type IconName = keyof typeof drawings | { readonly drawing: string };

/**
 * The outer element is made here rather than taken from the drawing, so the attributes there, such
 * as stroke and size, are lost and have to come from the styles of the class. A className that is
 * passed replaces "icon" instead of adding to it. Drawings must fit a field of 24 by 24, as the
 * viewBox is fixed. React inserts the text as markup without escaping it, so it has to be SVG
 * source that ships with the program. Screen readers skip the icon, so its meaning must also be in
 * a text or label around it.
 */
export const Icon = ({ name, className = 'icon' }: { readonly name: IconName; readonly className?: string }) => (
  <svg
    className={className}
    viewBox="0 0 24 24"
    aria-hidden
    dangerouslySetInnerHTML={{ __html: shapesOf(typeof name === 'string' ? drawings[name] : name.drawing) }}
  />
);

/**
 * Gives what stands between the opening and the closing svg tag. The search for the bracket starts
 * at the opening tag, so a comment before it, with brackets of its own, is skipped. If that tag
 * starts at 40, its bracket is at 240 and the closing tag starts at 400, the result is the slice
 * from 241 up to 400. Both tags must be there: without them lastIndexOf gives -1, and the slice
 * would lose the last sign of the text. An attribute of the opening tag mustn't contain a closing
 * bracket, as the cut would come too early.
 */
const shapesOf = (drawing: string): string =>
  drawing.slice(drawing.indexOf('>', drawing.indexOf('<svg')) + 1, drawing.lastIndexOf('</svg>'));
