// renderer/testing/page.ts
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import { build } from "esbuild";
import { chromium } from "playwright-core";

// shared/ipc/channels.ts
var IPC = {
  // Start-up and status
  appStatus: "app:status",
  // First run
  firstRunCreate: "firstrun:create",
  firstRunAcknowledgeCard: "firstrun:acknowledge-card",
  // Settings
  settingsRead: "settings:read",
  settingsWrite: "settings:write",
  chooseFolder: "settings:choose-folder",
  chooseBackupFile: "settings:choose-backup-file",
  changePassphrase: "settings:change-passphrase",
  // Backup and restore
  backupNow: "backup:now",
  backupList: "backup:list",
  restoreInspect: "restore:inspect",
  restoreApply: "restore:apply",
  // Printing
  printTemplate: "print:template",
  printPrinters: "print:printers",
  // Privacy cover
  conceal: "privacy:conceal",
  reveal: "privacy:reveal",
  // School year, grading periods and classes
  yearList: "year:list",
  yearCreate: "year:create",
  yearUpdate: "year:update",
  yearVoid: "year:void",
  yearPeriods: "year:periods",
  periodCreate: "period:create",
  periodUpdate: "period:update",
  periodDelete: "period:delete",
  periodPreviewDelete: "period:preview-delete",
  periodGaps: "period:gaps",
  sectionList: "section:list",
  sectionCreate: "section:create",
  sectionUpdate: "section:update",
  sectionVoid: "section:void",
  sectionRestore: "section:restore",
  // Roster
  rosterList: "roster:list",
  studentGet: "student:get",
  studentCreate: "student:create",
  studentUpdate: "student:update",
  studentVoid: "student:void",
  studentSearch: "student:search",
  studentEnroll: "student:enroll",
  studentFormerList: "student:former-list",
  studentRestore: "student:restore",
  studentRemovalPreview: "student:removal-preview",
  healthAdd: "health:add",
  noteAdd: "note:add",
  noteEdit: "note:edit",
  // Roster import
  importExisting: "import:existing",
  importCommit: "import:commit",
  // Merging students
  mergePreview: "merge:preview",
  mergeApply: "merge:apply",
  // Gradebook
  subjectList: "subject:list",
  gradeGrid: "grade:grid",
  gradeSetScores: "grade:set-scores",
  gradeCreateAssignment: "grade:create-assignment",
  gradeUpdateAssignment: "grade:update-assignment",
  gradePreviewVoidAssignment: "grade:preview-void-assignment",
  gradeVoidAssignment: "grade:void-assignment",
  gradeRemovedAssignments: "grade:removed-assignments",
  gradeMoveAssignmentPeriod: "grade:move-assignment-period",
  gradeCopyAssignment: "grade:copy-assignment",
  gradeConfig: "grade:config",
  gradeUpdateConfig: "grade:update-config",
  gradeCreateCategory: "grade:create-category",
  gradeUpdateCategory: "grade:update-category",
  gradeMissingWork: "grade:missing-work",
  gradeExportCsv: "grade:export-csv",
  gradeAcademics: "grade:academics",
  // Exam results import
  examImportOpen: "exam-import:open",
  examImportPreview: "exam-import:preview",
  examImportApply: "exam-import:apply",
  examImportClose: "exam-import:close",
  examRememberedList: "exam-remembered:list",
  examRememberedRetire: "exam-remembered:retire",
  // Attendance
  attendanceDay: "attendance:day",
  attendanceMarkMany: "attendance:mark-many",
  attendanceTake: "attendance:take",
  attendanceAddInterval: "attendance:add-interval",
  attendanceCloseInterval: "attendance:close-interval",
  attendanceRemoveInterval: "attendance:remove-interval",
  attendanceRevisions: "attendance:revisions",
  attendanceSummary: "attendance:summary",
  attendanceHeatStrip: "attendance:heat-strip",
  attendanceRally: "attendance:rally",
  attendanceCsv: "attendance:csv",
  attendanceSetMapping: "attendance:set-mapping",
  // Behavior
  behaviorCategories: "behavior:categories",
  behaviorCreateCategory: "behavior:create-category",
  behaviorPeerRoster: "behavior:peer-roster",
  behaviorScan: "behavior:scan",
  behaviorCreate: "behavior:create",
  behaviorGet: "behavior:get",
  behaviorTimeline: "behavior:timeline",
  behaviorPatterns: "behavior:patterns",
  behaviorEditText: "behavior:edit-text",
  behaviorEditInvolvement: "behavior:edit-involvement",
  behaviorEditFields: "behavior:edit-fields",
  behaviorTextHistory: "behavior:text-history",
  behaviorInvolvementHistory: "behavior:involvement-history",
  behaviorRevisions: "behavior:revisions",
  behaviorSetFlags: "behavior:set-flags",
  behaviorVoid: "behavior:void",
  // Schedule and calendar
  scheduleCycle: "schedule:cycle",
  scheduleCreateCycle: "schedule:create-cycle",
  scheduleRenameCycleDay: "schedule:rename-cycle-day",
  scheduleReorderCycle: "schedule:reorder-cycle",
  scheduleRemoveCycleDay: "schedule:remove-cycle-day",
  schedulePreviewRemoveCycleDay: "schedule:preview-remove-cycle-day",
  scheduleTemplates: "schedule:templates",
  scheduleCreateTemplate: "schedule:create-template",
  scheduleRenameTemplate: "schedule:rename-template",
  scheduleSetTemplateActive: "schedule:set-template-active",
  schedulePreviewRetireTemplate: "schedule:preview-retire-template",
  scheduleAddBlock: "schedule:add-block",
  scheduleUpdateBlock: "schedule:update-block",
  scheduleRemoveBlock: "schedule:remove-block",
  scheduleBlocks: "schedule:blocks",
  scheduleSetCycleDayTemplate: "schedule:set-cycle-day-template",
  scheduleAddSpecial: "schedule:add-special",
  scheduleRemoveSpecial: "schedule:remove-special",
  scheduleSetException: "schedule:set-exception",
  scheduleClearException: "schedule:clear-exception",
  scheduleAddEvent: "schedule:add-event",
  calendarDays: "calendar:days",
  calendarPreview: "calendar:preview",
  calendarMark: "calendar:mark",
  calendarClear: "calendar:clear",
  scheduleVoidEvent: "schedule:void-event",
  scheduleEvents: "schedule:events",
  scheduleDay: "schedule:day",
  scheduleRange: "schedule:range",
  // Groups, participation and jobs
  groupsRoster: "groups:roster",
  groupsConstraints: "groups:constraints",
  groupsAddConstraint: "groups:add-constraint",
  groupsRemoveConstraint: "groups:remove-constraint",
  groupsLevelTags: "groups:level-tags",
  groupsSetLevelTag: "groups:set-level-tag",
  groupsTaggedSubjects: "groups:tagged-subjects",
  groupsGenerate: "groups:generate",
  groupsSets: "groups:sets",
  groupsSet: "groups:set",
  groupsAdjust: "groups:adjust",
  groupsName: "groups:name",
  pickerStart: "picker:start",
  pickerDraw: "picker:draw",
  pickerRecord: "picker:record",
  pickerSession: "picker:session",
  pickerSessions: "picker:sessions",
  coldCallList: "cold-call:list",
  coldCallAdd: "cold-call:add",
  coldCallUpdate: "cold-call:update",
  coldCallRemove: "cold-call:remove",
  jobsList: "jobs:list",
  jobsSeed: "jobs:seed",
  jobsCreate: "jobs:create",
  jobsUpdate: "jobs:update",
  jobsAssignWeek: "jobs:assign-week",
  jobsSetAssignment: "jobs:set-assignment",
  jobsWeek: "jobs:week",
  jobsHistory: "jobs:history",
  // Seating
  seatingLayouts: "seating:layouts",
  seatingLayout: "seating:layout",
  seatingCreateLayout: "seating:create-layout",
  seatingRenameLayout: "seating:rename-layout",
  seatingSetLayoutActive: "seating:set-layout-active",
  seatingPreviewRetireLayout: "seating:preview-retire-layout",
  seatingDuplicateLayout: "seating:duplicate-layout",
  seatingAddItem: "seating:add-item",
  seatingMoveItem: "seating:move-item",
  seatingRemoveItem: "seating:remove-item",
  seatingNeeds: "seating:needs",
  seatingSetNeed: "seating:set-need",
  seatingRemoveNeed: "seating:remove-need",
  seatingCreateChart: "seating:create-chart",
  seatingChart: "seating:chart",
  seatingChartOn: "seating:chart-on",
  seatingApplyChart: "seating:apply-chart",
  seatingCharts: "seating:charts",
  seatingSeatHistory: "seating:seat-history",
  seatingAuto: "seating:auto",
  seatingAssign: "seating:assign",
  seatingUnassign: "seating:unassign",
  seatingPin: "seating:pin",
  seatingOverride: "seating:override",
  seatingOverrides: "seating:overrides",
  seatingClearOverride: "seating:clear-override",
  // Live classroom and projector
  livePresets: "live:presets",
  liveSavePreset: "live:save-preset",
  liveRemovePreset: "live:remove-preset",
  liveStations: "live:stations",
  liveCreateStation: "live:create-station",
  liveUpdateStation: "live:update-station",
  liveBoard: "live:board",
  liveConfigureBoard: "live:configure-board",
  liveRotate: "live:rotate",
  liveInterruptionCategories: "live:interruption-categories",
  liveStartInterruption: "live:start-interruption",
  liveEndInterruption: "live:end-interruption",
  liveOpenInterruption: "live:open-interruption",
  projectorOpen: "projector:open",
  projectorClose: "projector:close",
  projectorSend: "projector:send",
  projectorStatus: "projector:status",
  // Family and communication
  familyAdults: "family:adults",
  familyCreateAdult: "family:create-adult",
  familyUpdateAdult: "family:update-adult",
  familyVoidAdult: "family:void-adult",
  familySetPhone: "family:set-phone",
  familyRemovePhone: "family:remove-phone",
  familyPreviewRemovePhone: "family:preview-remove-phone",
  familyPreviewVoidAdult: "family:preview-void-adult",
  familyPickup: "family:pickup",
  familySetPickup: "family:set-pickup",
  familyNotes: "family:notes",
  familyAddNote: "family:add-note",
  familyVoidNote: "family:void-note",
  familyMedical: "family:medical",
  familySetMedical: "family:set-medical",
  familyRemoveMedical: "family:remove-medical",
  familyPattern: "family:pattern",
  familySetPattern: "family:set-pattern",
  familySetOverride: "family:set-override",
  familyOverrides: "family:overrides",
  familyPreviewPattern: "family:preview-pattern",
  familyPreviewClearOverride: "family:preview-clear-override",
  familyClearOverride: "family:clear-override",
  familyDismissal: "family:dismissal",
  familyLogContact: "family:log-contact",
  familyContacts: "family:contacts",
  familyCorrectContact: "family:correct-contact",
  familyIndividualize: "family:individualize",
  familyVoidContact: "family:void-contact",
  familyStaleness: "family:staleness",
  familySheetFreshness: "family:sheet-freshness",
  // Files and attachments
  filesChoose: "files:choose",
  filesAttach: "files:attach",
  filesForStudent: "files:for-student",
  filesSearch: "files:search",
  filesTags: "files:tags",
  filesSetTags: "files:set-tags",
  filesAddStudent: "files:add-student",
  filesRemoveStudent: "files:remove-student",
  filesVoid: "files:void",
  filesDestroy: "files:destroy",
  filesRemoved: "files:removed",
  filesOpen: "files:open",
  filesPreview: "files:preview",
  // Student support
  supportDesignations: "support:designations",
  supportAddDesignation: "support:add-designation",
  supportUpdateDesignation: "support:update-designation",
  supportVoidDesignation: "support:void-designation",
  supportAccommodations: "support:accommodations",
  supportAddAccommodation: "support:add-accommodation",
  supportUpdateAccommodation: "support:update-accommodation",
  supportVoidAccommodation: "support:void-accommodation",
  supportServices: "support:services",
  supportSetService: "support:set-service",
  supportRemoveService: "support:remove-service",
  supportInterventions: "support:interventions",
  supportAddIntervention: "support:add-intervention",
  supportAddProgressNote: "support:add-progress-note",
  supportDecideIntervention: "support:decide-intervention",
  supportCaseload: "support:caseload",
  supportSeatingSuggestions: "support:seating-suggestions",
  // Pull-outs and services
  pulloutSchedules: "pullout:schedules",
  pulloutAddService: "pullout:add-service",
  pulloutUpdateService: "pullout:update-service",
  pulloutEndService: "pullout:end-service",
  pulloutVoidService: "pullout:void-service",
  pulloutAddGroup: "pullout:add-group",
  pulloutUpdateGroup: "pullout:update-group",
  pulloutVoidGroup: "pullout:void-group",
  pulloutAddMember: "pullout:add-member",
  pulloutEndMembership: "pullout:end-membership",
  pulloutRemoveMembership: "pullout:remove-membership",
  pulloutAddException: "pullout:add-exception",
  pulloutRemoveException: "pullout:remove-exception",
  pulloutWeek: "pullout:week",
  pulloutMissed: "pullout:missed",
  pulloutOutNow: "pullout:out-now",
  pulloutEventConflicts: "pullout:event-conflicts",
  // Documents
  documentsComment: "documents:comment",
  documentsSaveComment: "documents:save-comment",
  documentsComments: "documents:comments",
  documentsFinaliseComment: "documents:finalise-comment",
  documentsBatchRoster: "documents:batch-roster",
  documentsBatch: "documents:batch",
  // Sub folder
  subProcedures: "sub:procedures",
  subSaveProcedure: "sub:save-procedure",
  subRemoveProcedure: "sub:remove-procedure",
  subPlan: "sub:plan",
  subSavePlan: "sub:save-plan",
  subPacketPreferences: "sub:packet-preferences",
  subSetPacketPreference: "sub:set-packet-preference",
  subBuildPacket: "sub:build-packet",
  subKitFreshness: "sub:kit-freshness",
  subPacketFreshness: "sub:packet-freshness",
  binderFreshness: "documents:binder-freshness",
  subPrintKit: "sub:print-kit",
  // Insights
  insightsDigest: "insights:digest",
  insightsWeekly: "insights:weekly",
  insightsForStudent: "insights:for-student",
  insightsDismiss: "insights:dismiss",
  insightsSnooze: "insights:snooze",
  insightsRestore: "insights:restore",
  // Lost instructional time
  lostTimeCategories: "losttime:categories",
  lostTimeCreateCategory: "losttime:create-category",
  lostTimeUpdateCategory: "losttime:update-category",
  lostTimeAdd: "losttime:add",
  lostTimeUpdate: "losttime:update",
  lostTimeVoid: "losttime:void",
  lostTimeEntries: "losttime:entries",
  lostTimeVoided: "losttime:voided",
  lostTimeSummary: "losttime:summary",
  // Conferences
  conferenceRounds: "conference:rounds",
  conferenceCreateRound: "conference:create-round",
  conferenceAddWindow: "conference:add-window",
  conferenceRemoveWindow: "conference:remove-window",
  conferenceAddBreak: "conference:add-break",
  conferenceRemoveBreak: "conference:remove-break",
  conferenceGrid: "conference:grid",
  conferenceAppointments: "conference:appointments",
  conferenceUnscheduled: "conference:unscheduled",
  conferenceCreateAppointment: "conference:create-appointment",
  conferenceSchedule: "conference:schedule",
  conferenceUpdateAppointment: "conference:update-appointment",
  conferenceSetRecipients: "conference:set-recipients",
  conferenceInterpreterSuggestion: "conference:interpreter-suggestion",
  conferenceClose: "conference:close",
  conferenceVoidAppointment: "conference:void-appointment",
  conferencePrep: "conference:prep",
  conferenceSavePrep: "conference:save-prep",
  conferenceBatchPrep: "conference:batch-prep",
  // Forms and returns
  formsList: "forms:list",
  formsCreate: "forms:create",
  formsUpdate: "forms:update",
  formsVoid: "forms:void",
  formsRoster: "forms:roster",
  formsSetStatus: "forms:set-status",
  formsMarkAllReturned: "forms:mark-all-returned",
  formsOutstanding: "forms:outstanding",
  formsOwedBy: "forms:owed-by",
  formsOverdueCount: "forms:overdue-count",
  formsBatchReminders: "forms:batch-reminders",
  // To-dos
  todoList: "todo:list",
  todoCreate: "todo:create",
  todoUpdate: "todo:update",
  todoComplete: "todo:complete",
  todoReopen: "todo:reopen",
  todoVoid: "todo:void",
  todoSweep: "todo:sweep",
  todoFromInsight: "todo:from-insight",
  todoForInsights: "todo:for-insights",
  todoOverdueCount: "todo:overdue-count",
  // Professional-development hours
  pdCategories: "pd:categories",
  pdCreateCategory: "pd:create-category",
  pdEntries: "pd:entries",
  pdAddEntry: "pd:add-entry",
  pdVoidEntry: "pd:void-entry",
  pdAttachCertificate: "pd:attach-certificate",
  pdWindows: "pd:windows",
  pdCreateWindow: "pd:create-window",
  pdRemoveWindow: "pd:remove-window",
  pdSummary: "pd:summary",
  // Classroom money
  moneyCollections: "money:collections",
  moneyCreateCollection: "money:create-collection",
  moneyChargeStudents: "money:charge-students",
  moneyStandings: "money:standings",
  moneyAddEntry: "money:add-entry",
  moneyVoidEntry: "money:void-entry",
  moneyPendingDeposit: "money:pending-deposit",
  moneyMarkDeposited: "money:mark-deposited",
  moneyDeposits: "money:deposits"
};
var ALL_CHANNELS = Object.values(IPC);
/**
 * Events travel from the main process to the page, the opposite way to the channels above.
 * openPage hands this object to the page, where it becomes the bridge's `events`.
 */
var IPC_EVENTS = {
  concealChanged: "privacy:conceal-changed",
  backupStateChanged: "backup:state-changed",
  printData: "print:data"
};
var ALL_EVENTS = Object.values(IPC_EVENTS);

// renderer/testing/page.ts
var ORIGIN = "http://orvane.test";
/**
 * Holds the promise of a launch, not the browser itself, so pages opened at the same time wait for
 * one launch. It is undefined before the first page and again after closeBrowser.
 */
var browser;
/**
 * Maps a page name to the promise of its built files. Entries stay for the life of the process, so
 * source edits made during a run are not picked up.
 */
var built = /* @__PURE__ */ new Map();
/**
 * Opens a built renderer page in a headless browser with no main process behind it. Requests for
 * files are met from the in-memory bundle, and bridge calls are met from `answers`, keyed by
 * channel. The order matters: the exposed function, the init script and the route must all be in
 * place before goto, because the page's own scripts may use them as soon as they run.
 */
async function openPage(name, answers = {}, options = {}) {
  // The CHROMIUM environment variable wins, and the known install places are searched only when it
  // is unset.
  browser ??= chromium.launch({ executablePath: process.env.CHROMIUM ?? findBrowser() });
  const files = await (built.get(name) ?? bundle(name));
  // A fresh context for each page keeps cookies and storage from leaking between them. Since
  // options is spread last, a viewport given by the caller replaces the default one whole.
  const context = await (await browser).newContext({ viewport: { width: 1280, height: 860 }, ...options });
  const page = await context.newPage();
  // Records the calls in the order they arrive, including those that end in an error. The caller
  // gets this same array, so it keeps growing after openPage returns.
  const calls = [];
  // Runs in Node although the page calls it, so the payload and the reply cross as serialised
  // data. Failures are returned as values in the ok/error shape rather than thrown across that
  // border.
  await page.exposeFunction("answerCall", async (channel, payload) => {
    calls.push({ channel, payload });
    try {
      // Looked up at the time of the call, in the same object that openPage returns, so a caller
      // can replace an answer while the page is open and the next call will use it.
      const answer = answers[channel];
      // Makes a gap in the answers visible by naming the channel. A page that calls backup:now
      // without an entry for it receives ok false with the error "backup:now has no answer here."
      if (!answer) throw new Error(`${channel} has no answer here.`);
      // Awaiting lets an answer be a plain function or an async one, and brings a rejected promise
      // into the catch below.
      return { ok: true, data: await answer(payload) };
    } catch (failure) {
      // An Error gives just its message, and anything else that was thrown is turned into text, so
      // `error` is a string in both cases.
      return { ok: false, error: failure instanceof Error ? failure.message : String(failure) };
    }
  });
  // The function is sent to the page as source text and runs before the page's scripts. It cannot
  // see this module's variables, which is why IPC_EVENTS is passed as an argument.
  await page.addInitScript(standInBridge, IPC_EVENTS);
  // Intercepts requests to the origin before they reach the network, so no server has to listen
  // and the host name need not resolve.
  await page.route(`${ORIGIN}/**`, async (route) => {
    // Removing the leading slash gives the form of the map's keys: a request for /index.html looks
    // up "index.html". Any query string is dropped, because only the pathname is used.
    const path = new URL(route.request().url()).pathname.slice(1);
    const body = files.get(path);
    if (!body) return route.fulfill({ status: 404 });
    // Picks the content type from the last extension, so index.js is served as text/javascript. An
    // extension outside these three gives undefined, which the next line treats as a font, the one
    // other kind of file the bundle has a loader rule for.
    const type = { html: "text/html", css: "text/css", js: "text/javascript" }[path.split(".").at(-1) ?? ""];
    return route.fulfill({ body: Buffer.from(body), contentType: type ?? "font/woff2" });
  });
  await page.goto(`${ORIGIN}/${name}.html`);
  // evaluate passes a single argument into the page, so the name and payload travel as one array.
  // The payload ends up in the event's detail, and the "main:" prefix must match the one the
  // bridge listens for.
  const push = (event, payload) => page.evaluate(([name2, data]) => window.dispatchEvent(new CustomEvent(`main:${name2}`, { detail: data })), [
    event,
    payload
  ]);
  // The wrapper waits until the event has been dispatched and drops the boolean that dispatchEvent
  // returns. Listeners have run by then, but work they started asynchronously may still be going
  // on.
  return { page, calls, answers, push: async (event, payload) => void await push(event, payload) };
}
/**
 * Does nothing harmful when no page was ever opened, since both the await and the optional call
 * accept undefined. The bundles in `built` are kept, so a later openPage launches again but does
 * not rebuild.
 */
async function closeBrowser() {
  await (await browser)?.close();
  browser = void 0;
}
/**
 * Sets up the object through which the renderer reaches the main process. It runs inside the page,
 * so it may use only its argument and browser globals; a reference to anything else in this module
 * would fail there.
 */
function standInBridge(events) {
  const page = window;
  const answerCall = page.answerCall;
  page.pellwick = {
    events,
    // Passes on the ok/error reply as it is, so telling success from failure is left to the
    // renderer's own client code.
    invoke: (channel, payload) => answerCall(channel, payload),
    on: (event, listener) => {
      // Unwraps the CustomEvent so that the listener receives just the payload. It is kept in a
      // constant because removeEventListener needs the very same function that was added.
      const heard = (pushed) => listener(pushed.detail);
      window.addEventListener(`main:${event}`, heard);
      // Gives the subscriber its own way to stop listening, and leaves other listeners for the
      // same event in place.
      return () => window.removeEventListener(`main:${event}`, heard);
    }
  };
}
/**
 * Returns the first of these paths that exists, so their order is the order of preference, with
 * the bare command name as the last resort.
 */
function findBrowser() {
  const places = ["/usr/lib/chromium/chromium", "/usr/bin/chromium", "/usr/bin/google-chrome"];
  return places.find(existsSync) ?? "chromium";
}
/**
 * Builds the page's script, styles and fonts in memory and resolves to a map from file name to
 * contents. It is not async, so the promise is stored before control returns to openPage, and a
 * second request for the same page joins the running build.
 */
function bundle(name) {
  // The folder above this module, with a trailing slash, which is why names can be joined to it
  // directly below. Moving the module to another depth would break both the entry point and the
  // HTML path.
  const renderer = fileURLToPath(new URL("..", import.meta.url));
  // With write off nothing reaches the disk, and outdir "/" only shapes the output paths. The
  // plain "[name]" pattern keeps font names free of a hash and puts them at the root, beside the
  // script.
  const bundling = build({
    entryPoints: [`${renderer}${name}.tsx`],
    outdir: "/",
    bundle: true,
    write: false,
    format: "esm",
    jsx: "automatic",
    target: "chrome120",
    loader: { ".woff2": "file" },
    assetNames: "[name]",
    define: { "process.env.NODE_ENV": '"production"' },
    logLevel: "error"
  }).then(async ({ outputFiles }) => {
    // Removes the leading slash from each path, so "/index.js" is stored as "index.js", the same
    // form the route handler looks up.
    const files = new Map(outputFiles.map((file) => [file.path.slice(1), file.contents]));
    // The HTML is not part of the bundler's output, so it is read from beside the entry point and
    // added. Map.set returns the map itself, which is what the promise resolves to.
    return files.set(`${name}.html`, await readFile(`${renderer}${name}.html`));
  });
  built.set(name, bundling);
  return bundling;
}

// ../../tmp/answers.ts
var iso = "2026-09-01T08:10:00";
/**
 * The state of a recovery card with which nothing has been done. It is spread first and then
 * partly overridden, so a caller names only the fields that differ.
 */
var noCard = { printed: false, printedAt: null, saved: false, savedAt: null, exists: false, acknowledged: false };
/**
 * Answers for a teacher who has finished setting up: a ready app, one active year, one class, one
 * student and some backups. Each key is a channel and each value a function that builds its reply
 * anew on every call. Entries in `over` replace a channel's whole answer and are not merged into
 * it, so an override must supply every field its screen reads.
 */
var base = (over = {}) => ({
  "app:status": () => ({ status: "ready", appVersion: "1.0.7", dataDir: "/home/adler/.local/share/Pellwick", schemaVersion: 30, concealed: false, firstRun: null }),
  "settings:read": () => ({ settings: { "teacher.name": "Ms. Adler", "school.name": "Cedar Hollow Elementary" }, dataDir: "/home/adler/.local/share/Pellwick", conceal: { enabled: true, idleSeconds: 600 }, recoveryCard: { ...noCard, saved: true, savedAt: iso, exists: true, acknowledged: true } }),
  "settings:write": () => ({ ok: true }),
  "year:list": () => ({ years: [{ id: "y" }], active: { id: "y", label: "2026\u20132027" }, removed: [] }),
  "section:list": () => ({ sections: [{ id: "s", name: "Room 14" }], removed: [] }),
  "roster:list": () => ({ students: [{ id: "a" }] }),
  "backup:list": () => ({ folder: "/media/adler/USB/Orvane backups", archives: [
    { filename: "Orvane-20261226-081500-030-a1b2.orvbak", createdAt: "2026-12-26T08:15:00.000Z", bytes: 5767168, schemaVersion: 30, opensWith: "current", keptUntil: null, underRetention: true },
    { filename: "Orvane-20261220-081500-030-a1b2.orvbak", createdAt: "2026-12-20T08:15:00.000Z", bytes: 1536e3, schemaVersion: 30, opensWith: "earlier", keptUntil: "2027-01-20T08:15:00.000Z", underRetention: false }
  ], fallback: { folder: "/home/adler/.local/share/Pellwick/fallback-backups", archives: [{ filename: "Orvane-20261120-081500-029-a1b2.orvbak", createdAt: "2026-11-20T08:15:00.000Z", bytes: 1536, schemaVersion: 29, opensWith: "current", keptUntil: null, underRetention: true }] } }),
  "privacy:reveal": () => ({ concealed: false }),
  "privacy:conceal": () => ({ concealed: true }),
  ...over
});

// ../../tmp/shots.ts
var W = { width: +(process.argv[2] ?? 1280), height: +(process.argv[3] ?? 860) };
var scheme = process.argv[4] ?? "light";
var scale = +(process.argv[5] ?? 1);
/**
 * Divides by the scale so that the picture keeps its size while the layout gets less room. At 1280
 * and scale 2 the page lays out 640 CSS pixels wide and is drawn at 1280. Rounding can shift this
 * slightly: at scale 1.5 the width is 853, which gives 1279.5.
 */
var opt = { viewport: { width: Math.round(W.width / scale), height: Math.round(W.height / scale) }, deviceScaleFactor: scale, colorScheme: scheme };
/**
 * Goes into each file name, for example "1280-light-1", so runs with another width, scheme or
 * scale sit side by side in the same folder.
 */
var tag = `${W.width}-${scheme}-${scale}`;
/**
 * Answers for an app in its first run. Unlike in base, `over` here changes fields inside firstRun
 * and not channels: passing step "recovery-card" replaces "details", while the card fields keep
 * their noCard values.
 */
var fr = (over = {}) => base({ "app:status": () => ({ status: "first-run", appVersion: "1.0.7", dataDir: "/x", schemaVersion: null, concealed: false, firstRun: { step: "details", issuedAt: null, ...noCard, ...over } }) });
/**
 * Takes one picture: opens the index page with the given answers, lets `act` bring it to the
 * wanted state, then saves it. `act` receives the page and also the whole openPage result, for
 * steps that need push. Without one, the page is captured as it opens.
 */
var shot = async (name, answers, act = async () => {
}) => {
  const o = await openPage("index", answers, opt);
  // Prints an uncaught page error with the name of the shot and carries on, so one broken screen
  // does not stop the others from being captured.
  o.page.on("pageerror", (e) => console.log(name, "ERR", e.message));
  // Gives the page time to receive its answers and draw, so that the buttons `act` looks for are
  // there. The same pause after `act` lets its result settle before the picture.
  await o.page.waitForTimeout(250);
  await act(o.page, o);
  await o.page.waitForTimeout(250);
  await o.page.screenshot({ path: `/tmp/shot-${name}-${tag}.png` });
  // Closes this page's context but leaves the shared browser running for the next shot.
  await o.page.context().close();
};
/**
 * Returns a function of the page, so it can be passed directly as `act` or called inside a longer
 * one. A name given as text also matches buttons that merely contain it, and a click on several
 * matches would throw, hence first().
 */
var nav = (n) => (p) => p.getByRole("button", { name: n }).first().click();
await shot("first", fr());
// Moves the first run on to the recovery card, with an issue time set but the card not yet
// printed, saved or acknowledged.
await shot("card", fr({ step: "recovery-card", issuedAt: iso }));
await shot("restore", fr(), nav("Restore from a backup\u2026"));
// Replaces only the status. The title and reason in this answer are the texts offered to the
// blocked screen.
await shot("blocked", base({ "app:status": () => ({ status: "blocked", blockedTitle: "Orvane could not open your data", blockedReason: "The file that holds your class data is damaged or was made by another installation.", appVersion: "1.0.7", dataDir: "/x", schemaVersion: null, concealed: false, firstRun: null }) }));
// Takes away the class and the backup folder, so the setup screen is captured with those steps
// still open. The year and the settings keep their answers from base.
await shot("setup", base({ "section:list": () => ({ sections: [] }), "backup:list": () => ({ folder: null, archives: [], fallback: null }) }), nav("Setting up"));
await shot("settings", base(), nav("Settings"));
await shot("backups", base(), nav("Backups"));
// The order of the clicks matters, as the folder button is looked for on the Backups screen. Each
// click is awaited, and Playwright waits for the second button to appear before pressing it.
await shot("panel", base(), async (p) => {
  await nav("Backups")(p);
  await nav("Change folder\u2026")(p);
});
// Opens Settings first so that the cover comes down over a screen in use. The status answer still
// says concealed false, so it is the pushed event that raises the cover, through the bridge's `on`
// listener.
await shot("cover", base(), async (p, o) => {
  await nav("Settings")(p);
  await o.push("privacy:conceal-changed", { concealed: true });
});
// Runs after the last shot because they all share the one browser. Left open, it would keep the
// script from ending.
await closeBrowser();
