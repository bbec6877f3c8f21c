/**
 * Draws Orvane's own dialogs over its window, such as those for printing, for errors, and for files if the desktop has no
 * dialog program. Gets the question from the main process and sends back the answer.
 */
import type { DialogQuestion, FolderListing } from './own-dialogs';

declare const wire: {
  call(channel: string, payload?: unknown): Promise<unknown>;
  /** The main process calls this when it does not need the answer any more. */
  dismiss(): void;
};
/** The text of `dialog.css`. */
declare const style: string;

const MOST_COPIES = 99;
const PRESSES = ['mousedown', 'click', 'dblclick'] as const;
/** A press this soon after the dialog has opened is not meant for it: it belongs to the double click that opened it. */
const NOT_MEANT_FOR_IT_MS = 500;
const DOUBLE_TAP_MS = 500;

function make<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children);
  return element;
}

function answer(value?: unknown): void {
  watchCover.disconnect();
  dialog.onclose = null;
  dialog.close();
  host.remove();
  for (const type of PRESSES) addEventListener(type, ignoreLatePress, true);
  void wire.call('answer', value);
}
const button = (textContent: string, act: () => void) =>
  make('button', { type: 'button', className: 'btn', textContent, onclick: () => act() });
/** Ignores the second press of a double click: after the first one the button can mean something else, such as Replace. */
const mainButton = (textContent: string) =>
  make('button', {
    className: 'btn main',
    textContent,
    onclick: (event) => {
      if (event.detail > 1 && meant[0]) event.preventDefault();
    },
  });
const toolbar = (...controls: HTMLElement[]) => make('div', { className: 'toolbar' }, ...controls);

function field<C extends HTMLInputElement | HTMLSelectElement>(name: string, control: C): HTMLElement {
  control.id = name;
  return make('div', { className: 'field' }, make('label', { htmlFor: name, textContent: name }), control);
}

/** Returns a line for error messages, and a function that sets its text. An empty text removes the message. */
function faultLine(): [line: HTMLElement, refuse: (reason: string) => void] {
  const line = make('p', { role: 'alert' });
  const refuse = (reason: string) => {
    line.textContent = reason;
    line.className = reason && 'wrong';
  };
  return [line, refuse];
}

/** Calls `act` when the main button is pressed, and also on Enter in a field. */
function onSubmit(act: () => void): void {
  form.onsubmit = (event) => {
    event.preventDefault();
    act();
  };
}

/** This function and the next ones draw the content of a dialog, and return the control that gets the focus. */
function tellError(message: string): HTMLElement {
  const close = mainButton('Close');
  form.append(make('p', { className: 'message', textContent: message }), toolbar(close));
  onSubmit(answer);
  return close;
}

/** Shown while a dialog of the desktop is open. The main process closes it when that dialog has its answer. */
function pointElsewhere({ title }: Extract<DialogQuestion, { kind: 'elsewhere' }>): HTMLElement {
  const bring = mainButton('Bring it to the front');
  const where = `Orvane waits for the window “${title}”. It may lie behind this one.`;
  form.append(
    make('p', { className: 'message', textContent: where }),
    toolbar(bring, button('Cancel', answer)),
  );
  onSubmit(() => answer('again'));
  return bring;
}

function askForConsent({ message, confirm }: Extract<DialogQuestion, { kind: 'consent' }>): HTMLElement {
  const agree = mainButton(confirm);
  form.append(
    make('p', { className: 'message', textContent: message }),
    toolbar(agree, button('Cancel', answer)),
  );
  onSubmit(() => answer(true));
  return agree;
}

function askForPrinter({ printers }: Extract<DialogQuestion, { kind: 'print' }>): HTMLElement {
  if (printers.length === 0)
    return tellError('No printer is set up on this computer. Save the document as a PDF instead.');
  const printer = make('select');
  printer.append(...printers.map(({ name, displayName }) => new Option(displayName || name, name)));
  const copies = askForCopies();
  form.append(field('Printer', printer), copies.field);
  form.append(toolbar(mainButton('Print'), button('Cancel', answer)));
  onSubmit(() => {
    const count = copies.read();
    if (count) answer({ printer: printer.value, copies: count });
  });
  // Makes Enter print, not open the list of printers: most documents are printed once, on the first printer.
  printer.onkeydown = (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    form.requestSubmit();
  };
  return printer;
}

/** A text field, because the browser's number field drops a comma: 1,5 copies would become 15. */
function askForCopies() {
  const input = make('input', { inputMode: 'numeric', value: '1' });
  const [wrong, refuse] = faultLine();
  const copies = field('Copies', input);
  copies.append(wrong);
  input.oninput = () => refuse('');
  input.onkeydown = (event) => {
    const by = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!by) return;
    event.preventDefault();
    input.value = String(Math.min(Math.max((Number(input.value) || 0) + by, 1), MOST_COPIES));
    refuse('');
  };
  return {
    field: copies,
    /** Returns undefined if the text is not a valid number. The field then shows the error. */
    read(): number | undefined {
      const count = /^\d+$/.test(input.value.trim()) ? Number(input.value) : 0;
      if (count >= 1 && count <= MOST_COPIES) return count;
      refuse(`Type a whole number from 1 to ${MOST_COPIES}.`);
      input.focus();
    },
  };
}

async function askForFiles(question: Extract<DialogQuestion, { kind: 'files' }>): Promise<HTMLElement> {
  const { purpose, several = false } = question;
  const places = toolbar();
  const path = make('input');
  const entries = make('select', { size: 8, multiple: several });
  const name = make('input', { value: question.fileName ?? '' });
  const [wrong, refuse] = faultLine();
  const done = mainButton({ open: 'Open', save: 'Save', folder: 'Use this folder' }[purpose]);
  let here = '';
  let confirmed = '';
  let askedAt = 0;

  const join = (entry: string) => `${here.replace(/\/$/, '')}/${entry}`;
  const typedFolder = () => (path.value.startsWith('/') ? path.value : join(path.value));
  const chosen = () => [...entries.selectedOptions];
  const chosenFolder = () => chosen().find((entry) => entry.className === 'folder');

  /**
   * Pending while a folder loads, which takes a while if its disk has to wake up. What the teacher presses meanwhile is
   * meant for the new folder, so `arrive` waits for this.
   */
  let going: Promise<boolean> | undefined;
  const go = (folder: string | undefined) => {
    going = show(folder);
    return going;
  };

  /** Returns false if the folder cannot be shown. */
  async function show(folder: string | undefined): Promise<boolean> {
    const listing = (await wire.call('list', folder)) as FolderListing;
    refuse(listing.problem ?? '');
    if (listing.problem) return false;
    here = path.value = listing.folder;
    const files = purpose === 'folder' ? [] : listing.files;
    entries.replaceChildren(
      ...listing.folders.map((entry) => make('option', { className: 'folder', value: entry }, entry)),
      ...files.map((entry) => make('option', { className: 'file', value: entry }, entry)),
    );
    places.replaceChildren(
      button('Up', () => void go(join('..'))),
      ...listing.places.map((place) => button(place.name, () => void go(place.folder))),
    );
    // The pressed button has been replaced, so nothing has the focus. Keys would reach the screen behind the dialog.
    if (!root.activeElement) entries.focus();
    say();
    return true;
  }

  /** Opens the folder that is typed in the field, even without Enter. Returns false if it cannot be shown. */
  async function arrive(): Promise<boolean> {
    await going;
    const arrived = path.value === here || (await go(typedFolder()));
    if (!arrived) path.focus();
    return arrived;
  }

  /** Writes on the main button what it will do. */
  function say(): void {
    const folder = path.value === here ? chosenFolder()?.value : undefined;
    if (purpose === 'folder')
      done.textContent = `Use “${(folder ?? path.value.split('/').findLast(Boolean)) || here}”`;
    if (purpose === 'save') done.textContent = folder ? `Open “${folder}”` : 'Save';
    refuse('');
    confirmed = '';
  }

  async function save(): Promise<void> {
    const fileName = name.value.trim();
    if (!fileName || fileName.includes('/')) {
      refuse('Give the file a name without a slash.');
      name.focus();
      return;
    }
    const target = join(fileName);
    if (confirmed !== target && (await wire.call('exists', target))) {
      refuse(`“${fileName}” is already there. Press Replace to write over it.`);
      done.textContent = 'Replace';
      confirmed = target;
      askedAt = performance.now();
      return;
    }
    answer([target]);
  }
  // Whether a key press comes too early to confirm Replace. If the teacher presses Enter or the space bar twice, or holds
  // the key, she has not read the question that appeared meanwhile.
  const isUnread = ({ key, target, repeat, timeStamp }: KeyboardEvent) =>
    confirmed &&
    (key === 'Enter' || (key === ' ' && target === done)) &&
    (repeat || timeStamp - askedAt < NOT_MEANT_FOR_IT_MS);
  form.addEventListener('keydown', (event) => isUnread(event) && ignore(event), true);

  async function makeFolder(): Promise<void> {
    if (!(await arrive())) return;
    const problem = await wire.call('make-folder', { folder: here, name: newFolder.value.trim() });
    refuse(String(problem ?? ''));
    if (problem) return newFolder.focus();
    await go(join(newFolder.value.trim()));
    newFolder.value = '';
    done.focus();
  }

  function openChosen(): void {
    const folder = chosenFolder();
    if (folder) void go(join(folder.value));
    else if (chosen().length > 0) answer(chosen().map((entry) => join(entry.value)));
    else refuse('Choose a file first.');
  }

  onSubmit(async () => {
    if (!(await arrive())) return;
    const folder = chosenFolder();
    if (purpose === 'folder') answer([folder ? join(folder.value) : here]);
    else if (purpose === 'save' && !folder) void save();
    else openChosen();
  });
  entries.onchange = () => {
    const [file] = chosen().filter((entry) => entry.className === 'file');
    if (purpose === 'save' && file) name.value = file.value;
    say();
  };
  const follow = () => (chosenFolder() ? openChosen() : form.requestSubmit());
  // Ignores double clicks beside the entries and on the scroll bar.
  entries.ondblclick = ({ target }) => target !== entries && follow();
  // On a touch screen the browser sends no double click for two taps on a list. If several entries can be chosen, the second
  // tap even deselects the entry. So this detects double taps.
  let tapped: { entry: EventTarget | null; until: number } | undefined;
  entries.addEventListener('touchend', (event) => {
    const { target: entry, timeStamp, cancelable } = event;
    const isSecond = entry === tapped?.entry && timeStamp < tapped.until;
    // A touch that has scrolled the list is no tap. Its `touchend` is not cancelable.
    tapped = cancelable && !isSecond ? { entry, until: timeStamp + DOUBLE_TAP_MS } : undefined;
    if (!isSecond || !cancelable || !(entry instanceof HTMLOptionElement)) return;
    // Otherwise the click that follows the tap would hit the page behind the dialog.
    event.preventDefault();
    entries.value = entry.value;
    follow();
  });
  entries.onkeydown = (event) => {
    if (event.key === 'Backspace') void go(join('..'));
    if (event.key !== 'Enter') return;
    event.preventDefault();
    follow();
  };
  path.oninput = say;
  name.oninput = () => {
    entries.selectedIndex = -1;
    say();
  };
  const newFolder = make('input', { placeholder: 'New folder', ariaLabel: 'Name of a new folder' });
  for (const [input, act] of [
    [path, () => go(typedFolder())],
    [newFolder, makeFolder],
  ] as const) {
    input.onkeydown = (event) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      void act();
    };
  }

  form.append(places, field('Folder', path));
  form.append(field(purpose === 'folder' ? 'Folders in it' : 'Folders and files', entries));
  if (purpose === 'save') form.append(field('File name', name));
  form.append(wrong, toolbar(done, button('Cancel', answer)));
  if (purpose !== 'open')
    form.lastElementChild?.append(
      make('span', { className: 'gap' }),
      newFolder,
      button('Create', () => void makeFolder()),
    );
  await go(question.folder);
  // The folder of last time may be on a drive that is not plugged in now. Then this shows the home folder.
  if (!here) await go(undefined);
  name.setSelectionRange(0, name.value.replace(/\.[^.]*$/, '').length);
  return purpose === 'save' ? name : entries;
}

const form = make('form');
const dialog = make('dialog', {}, form);
const host = document.body.appendChild(make('div', { className: 'own-dialog' }));
const root = host.attachShadow({ mode: 'closed' });
root.append(make('style', { textContent: style }), dialog);

async function ask(): Promise<void> {
  const question = (await wire.call('question')) as DialogQuestion;
  dialog.className = question.kind;
  dialog.ariaLabel = question.title;
  // Cancels, unless the privacy cover has closed the dialog. Then the cover is still up, or the dialog already open again.
  dialog.onclose = () => dialog.open || coverOfPage() || answer();
  // Keeps the focus in the dialog when the teacher clicks beside it.
  dialog.onmousedown = (event) => {
    if (event.target === dialog) event.preventDefault();
  };
  // The screen behind the dialog has shortcuts, which must not react to keys pressed in the dialog.
  dialog.onkeydown = (event) => event.stopPropagation();
  form.append(make('h1', { textContent: question.title }));
  goOnAt = await contentFor(question);
  watchCover.observe(document.body, { childList: true, subtree: true });
  followCover();
}

/** The element that gets the focus when the dialog opens, also when it opens again after the privacy cover. */
let goOnAt: Element | null = null;
let openedAt = 0;
/** Whether the last two presses of the mouse were meant for the dialog. */
let meant = [false, false];

const coverOfPage = () => document.querySelector('.cover');
const watchCover = new MutationObserver(followCover);

/** Closes the dialog while the privacy cover is up, which nothing may hide. Then opens it again as it was. */
function followCover(): void {
  const cover = coverOfPage();
  if (!host.isConnected || dialog.open !== Boolean(cover)) return;
  if (cover) {
    goOnAt = root.activeElement;
    dialog.close();
    // The cover could not take the focus itself while the modal dialog was open.
    cover.querySelector('button')?.focus();
  } else {
    dialog.showModal();
    openedAt = performance.now();
    meant = [false, false];
    if (goOnAt instanceof HTMLElement) goOnAt.focus();
  }
}

/** Ignores the second press of a double click if the first one opened the dialog. */
function ignoreEarlyPress(event: MouseEvent): void {
  if (event.type === 'mousedown') {
    meant = [Boolean(meant[1]), event.timeStamp - openedAt > NOT_MEANT_FOR_IT_MS];
  }
  const [first, last] = meant;
  // `detail` is 0 if a key has pressed the button. Such a click always counts.
  if (event.detail > 0 && !(last && (first || event.type !== 'dblclick'))) ignore(event);
}

/** Ignores the second press of a double click if the first one closed the dialog: it would hit the page behind. */
function ignoreLatePress(event: MouseEvent): void {
  if (event.detail > 1) ignore(event);
  else for (const type of PRESSES) removeEventListener(type, ignoreLatePress, true);
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
for (const type of PRESSES) dialog.addEventListener(type, ignoreEarlyPress, true);

function contentFor(question: DialogQuestion): HTMLElement | Promise<HTMLElement> {
  if (question.kind === 'error') return tellError(question.message);
  if (question.kind === 'elsewhere') return pointElsewhere(question);
  if (question.kind === 'consent') return askForConsent(question);
  return question.kind === 'print' ? askForPrinter(question) : askForFiles(question);
}

wire.dismiss = answer;
void ask();
