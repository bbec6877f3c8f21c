import { Refusal } from '../refusal';
import type { PresentationSurfaceId } from './kinds';

/*
 * The whole class sees the projector. It may show the name that a child goes by, but nothing that describes the child. So
 * each surface (kind of picture) lists the keys that it may show, and everything else is refused.
 */

/** One picture for the projector page. */
export interface PresentationFrame {
  surface: PresentationSurfaceId;
  [key: string]: unknown;
}

export const BLANK_FRAME: PresentationFrame = Object.freeze({ surface: 'blank', blank: true });

interface PresentationSurface {
  id: PresentationSurfaceId;
  title: string;
  /** The only keys that a frame may have, at any depth. */
  keys: readonly string[];
}

/**
 * Each surface lists all of its keys itself. If they shared a list, a key that one surface needs would be allowed on all.
 */
export const PRESENTATION_SURFACES: readonly PresentationSurface[] = [
  { id: 'blank', title: 'Blank', keys: ['surface', 'blank'] },
  {
    id: 'timer',
    title: 'Timer',
    keys: [
      'surface',
      'label',
      'remainingMs',
      'elapsedMs',
      'fraction',
      'face',
      'visual',
      'running',
      'mode',
      'clock',
    ],
  },
  {
    id: 'now-next',
    title: 'Now / Next',
    keys: ['surface', 'sectionName', 'now', 'next', 'label', 'start', 'end', 'remainingMs', 'clock'],
  },
  {
    id: 'rotation-board',
    title: 'Rotation board',
    keys: [
      'surface',
      'title',
      'sectionName',
      'cells',
      'stationName',
      'groupLabel',
      'names',
      'waiting',
      'position',
      'minutes',
      'remainingMs',
      'clock',
      'label',
    ],
  },
  { id: 'groups', title: 'Groups', keys: ['surface', 'title', 'subtitle', 'columns', 'label', 'names'] },
  {
    id: 'job-board',
    title: 'Job board',
    keys: ['surface', 'title', 'subtitle', 'columns', 'label', 'names'],
  },
  { id: 'picker', title: 'Pick a student', keys: ['surface', 'title', 'name', 'count', 'total'] },
];

export const ALL_SURFACES = PRESENTATION_SURFACES.map(({ id }) => id);

/** The only keys that can hold a child's name. They are allowed only on a surface that lists them itself. */
export const NAME_KEYS = ['name', 'names'] as const;

/** These keys are refused even if a surface lists them by mistake. */
export const NEVER_SAFE: ReadonlySet<string> = new Set([
  'health',
  'healthFlags',
  'flag',
  'flags',
  'severity',
  'allergy',
  'medication',
  'service',
  'services',
  'pullout',
  'pullOut',
  'behavior',
  'behaviour',
  'incident',
  'support',
  'accommodation',
  'iep',
  'plan',
  'note',
  'notes',
  'reason',
  'guardian',
  'family',
  'phone',
  'address',
  'dob',
  'dateOfBirth',
  'birthday',
  'schoolId',
  'studentId',
  'legalName',
  'fullName',
  'lastName',
  'grade',
  'grades',
  'score',
  'attendance',
  'absent',
  'coldCallFree',
  'needs',
  'pinned',
]);

export class PresentationUnsafe extends Refusal {
  constructor(
    readonly surface: string,
    readonly keys: readonly string[],
  ) {
    super(
      `Blocked from the projector: "${surface}" may not render ${keys.join(', ')}. A projector surface renders goes-by names and non-student context — never an attribute attached to a name.`,
    );
  }
}

interface Filtered {
  payload: PresentationFrame;
  /** The keys that were removed: each once, in the order in which they were found. */
  stripped: string[];
}

/**
 * Returns a copy of the frame with only the keys that its surface may show. With `strict`, throws if the frame has any other
 * key.
 */
export function presentationSafe(
  surface: string,
  payload: PresentationFrame,
  { strict = false } = {},
): Filtered {
  const definition = PRESENTATION_SURFACES.find(({ id }) => id === surface);
  const filtered = definition
    ? keepOnly(definition.keys, payload)
    : { payload: BLANK_FRAME, stripped: ['<unregistered surface>'] };
  if (strict && filtered.stripped.length > 0) throw new PresentationUnsafe(surface, filtered.stripped);
  return filtered;
}

/** Checks only the keys. The texts in them are never looked at. */
function keepOnly(keys: readonly string[], frame: PresentationFrame): Filtered {
  const stripped = new Set<string>();
  function walk(value: unknown): unknown {
    if (Array.isArray(value)) return value.map(walk);
    if (typeof value !== 'object' || value === null) return value;
    const kept: Record<string, unknown> = {};
    for (const [key, inner] of Object.entries(value)) {
      if (keys.includes(key) && !NEVER_SAFE.has(key)) kept[key] = walk(inner);
      else stripped.add(key);
    }
    return kept;
  }
  return { payload: walk(frame) as PresentationFrame, stripped: [...stripped] };
}
