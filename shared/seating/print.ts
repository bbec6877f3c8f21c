import type { LayoutItem } from './replies';
import type { Cell } from './room';

export interface PrintedSeat extends Cell {
  seatId: string;
  /** Null for an empty seat. */
  goesBy: string | null;
  /**
   * The child's number on the class list, if another child of the class goes by the same name. Only on the substitute's
   * plan.
   */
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

/** The page in a substitute's folder for a day on which the class has no chart. */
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
      /** Marks only that there is a health alert. The details are on the health page. */
      'HLT-M'?: { markers: { seatId: string; label: string }[] };
    };
    params: (PrintedRoom & { [K in 'noChart' | 'targetDate']?: undefined }) | NoChart;
  };
}
