/**
 * Draws Orvane's own dialogs over its window: for printing, for what went wrong, and for files where the desktop has no
 * dialog program. It asks main for the question, and hands back the answer.
 */
import type { DialogQuestion, FolderListing } from './own-dialogs';

declare const wire: { call(channel: string, payload?: unknown): Promise<unknown> };
/** The text of `dialog.css`. */
declare const style: string;

const LOOK_EVERY_MS = 100;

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
  dialog.onclose = null;
  dialog.close();
  host.remove();
  void wire.call('answer', value);
}
const button = (textContent: string, act: () => void) =>
  make('button', { type: 'button', className: 'btn', textContent, onclick: () => act() });
const mainButton = (textContent: string) => make('button', { className: 'btn main', textContent });
const toolbar = (...controls: HTMLElement[]) => make('div', { className: 'toolbar' }, ...controls);

function field<C extends HTMLInputElement | HTMLSelectElement>(name: string, control: C): HTMLElement {
  control.id = name;
  return make('div', { className: 'field' }, make('label', { htmlFor: name, textContent: name }), control);
}

/** Enter in a field does what the main button does. */
function onSubmit(act: () => void): void {
  form.onsubmit = (event) => {
    event.preventDefault();
    act();
  };
}

/** Each part of the dialog answers the control that is to have the focus. */
function tellError(message: string): HTMLElement {
  const close = mainButton('Close');
  form.append(make('p', { className: 'message', textContent: message }), toolbar(close));
  onSubmit(answer);
  return close;
}

/** Goes by itself when the other program has its answer. */
function pointElsewhere({ title }: Extract<DialogQuestion, { kind: 'elsewhere' }>): HTMLElement {
  const bring = mainButton('Bring it to the front');
  const where = `Orvane waits for the window “${title}”. It may lie behind this one.`;
  form.append(
    make('p', { className: 'message', textContent: where }),
    toolbar(bring, button('Cancel', answer)),
  );
  onSubmit(() => answer('again'));
  void goWhenAnswered();
  return bring;
}

async function goWhenAnswered(): Promise<void> {
  while (host.isConnected) {
    if (!(await wire.call('still-asked'))) return answer();
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
}

function askForPrinter({ printers }: Extract<DialogQuestion, { kind: 'print' }>): HTMLElement {
  if (printers.length === 0)
    return tellError('No printer is set up on this computer. Save the document as a PDF instead.');
  const printer = make('select');
  printer.append(...printers.map(({ name, displayName }) => new Option(displayName || name, name)));
  const copies = make('input', { type: 'number', min: '1', max: '99', value: '1', required: true });
  form.append(field('Printer', printer), field('Copies', copies));
  form.append(toolbar(mainButton('Print'), button('Cancel', answer)));
  onSubmit(() => answer({ printer: printer.value, copies: copies.valueAsNumber }));
  // Most pages go once to the first printer, and Enter is enough for them. Else it would open the list.
  printer.onkeydown = (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    form.requestSubmit();
  };
  return printer;
}

async function askForFiles(question: Extract<DialogQuestion, { kind: 'files' }>): Promise<HTMLElement> {
  const { purpose, several = false } = question;
  const places = toolbar();
  const path = make('input');
  const entries = make('select', { size: 8, multiple: several });
  const name = make('input', { value: question.fileName ?? '' });
  const wrong = make('p', { role: 'alert' });
  const done = mainButton({ open: 'Open', save: 'Save', folder: 'Use this folder' }[purpose]);
  let here = '';
  let confirmed = '';

  const join = (entry: string) => `${here.replace(/\/$/, '')}/${entry}`;
  const typedFolder = () => (path.value.startsWith('/') ? path.value : join(path.value));
  const chosen = () => [...entries.selectedOptions];
  const chosenFolder = () => chosen().find((entry) => entry.className === 'folder');

  function refuse(reason: string): void {
    wrong.textContent = reason;
    wrong.className = reason && 'wrong';
  }

  /** False when the folder cannot be shown. */
  async function go(folder: string | undefined): Promise<boolean> {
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
    say();
    return true;
  }

  /** A folder that was typed counts, whether or not Enter followed. */
  async function arrive(): Promise<boolean> {
    const arrived = path.value === here || (await go(typedFolder()));
    if (!arrived) path.focus();
    return arrived;
  }

  /** The main button names what it will do. */
  function say(): void {
    const folder = path.value === here ? chosenFolder()?.value : undefined;
    if (purpose === 'folder')
      done.textContent = `Use “${(folder ?? path.value.split('/').findLast(Boolean)) || here}”`;
    if (purpose === 'save') done.textContent = 'Save';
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
      return;
    }
    answer([target]);
  }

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
    if (purpose === 'save') void save();
    else if (purpose === 'folder') answer([folder ? join(folder.value) : here]);
    else openChosen();
  });
  entries.onchange = () => {
    const [file] = chosen().filter((entry) => entry.className === 'file');
    if (purpose === 'save' && file) name.value = file.value;
    say();
  };
  const follow = () => (chosenFolder() ? openChosen() : form.requestSubmit());
  entries.ondblclick = follow;
  entries.onkeydown = (event) => {
    if (event.key === 'Backspace') void go(join('..'));
    if (event.key !== 'Enter') return;
    event.preventDefault();
    follow();
  };
  name.oninput = path.oninput = say;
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
  // The folder of last time may be on a drive that is not there today.
  if (!here) await go(undefined);
  name.setSelectionRange(0, name.value.replace(/\.[^.]*$/, '').length);
  return purpose === 'save' ? name : entries;
}

const form = make('form');
const dialog = make('dialog', {}, form);
const host = document.body.appendChild(make('div', { className: 'own-dialog' }));
host.attachShadow({ mode: 'closed' }).append(make('style', { textContent: style }), dialog);

async function ask(): Promise<void> {
  const question = (await wire.call('question')) as DialogQuestion;
  dialog.className = question.kind;
  dialog.ariaLabel = question.title;
  dialog.onclose = () => answer();
  // A click beside the dialog leaves the focus in it.
  dialog.onmousedown = (event) => event.target === dialog && event.preventDefault();
  // The screen behind it has keys of its own.
  dialog.onkeydown = (event) => event.stopPropagation();
  form.append(make('h1', { textContent: question.title }));
  const first = await contentFor(question);
  dialog.showModal();
  first.focus();
}

function contentFor(question: DialogQuestion): HTMLElement | Promise<HTMLElement> {
  if (question.kind === 'error') return tellError(question.message);
  if (question.kind === 'elsewhere') return pointElsewhere(question);
  return question.kind === 'print' ? askForPrinter(question) : askForFiles(question);
}

void ask();
