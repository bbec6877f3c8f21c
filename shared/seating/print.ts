import type { LayoutItem } from './replies';
import type { Cell } from './room';

export interface PrintedSeat extends Cell {
  seatId: string;
  /** Null for an empty seat. */
  goesBy: string | null;
  /** For the substitute: the place on the class list, where two children of the class go by that name. */
  listNumber?: number | null;
}

export interface PrintedRoom {
  sectionName: string;
  layoutName: string;
  chartLabel: string;
  generatedOn: string;
  gridCols: number;
  gridRows: number;
  items: Omit<LayoutItem, 'rotation' | 'sort'>[];
}

/** In a substitute's folder there is a page also for a day on which the class has no chart. */
export interface NoChart extends Pick<PrintedRoom, 'sectionName' | 'generatedOn'> {
  noChart: true;
  targetDate: string;
}

export interface SeatingDocuments {
  'seating-wall': { payload: { 'ID-GN': { seats: PrintedSeat[] } }; params: PrintedRoom };
  'seating-sub': {
    payload: {
      'ID-GN'?: { seats: PrintedSeat[] };
      'ID-P'?: { photos: { seatId: string; dataUri: string | null }[] };
      /** Only that there is something to know: what it is stands on the health page. */
      'HLT-M'?: { markers: { seatId: string; label: string }[] };
    };
    params: (PrintedRoom & { [K in 'noChart' | 'targetDate']?: undefined }) | NoChart;
  };
}
