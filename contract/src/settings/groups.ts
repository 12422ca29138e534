import type { BookingSettings } from '../bookings/settings'
import type { AttendanceSetting } from '../staff/attendance'
import type { Call, Flag } from '../wire'

/** How members earn points and what they are good for. Amounts are text, empty where nothing was typed. */
export interface PointsSetting {
  /** 1 on, 2 off. */
  is_open: 1 | 2
  /** Yuan of cards sold, paid by card, and paid otherwise, that earn the points beside them; empty for none. */
  card_money: string
  card_integral: 1
  use_card_money: string
  use_card_integral: 1
  sell_money: string
  sell_integral: 1
  /** What a member must have gained in all before he exchanges points. */
  exchange_min: string
  /** Days for which points stay valid, empty or 0 for ever. */
  expire_days: string | number
}

/** The settings that a store saves in groups, by their `key`. */
export interface SettingGroups {
  /** What every checkout must know. */
  payment_commission: {
    /** Whether a bill needs a payment method. */
    payment_method_open: Flag
    product_commission_open: Flag
    /** Whether receipts are printed. */
    print_switch: Flag
    /** Whether whoever works alone gets a reward. */
    self: Flag
    commission_set: {
      zd_commission_switch: Flag
      staff_switch: Flag
      /** 1 commission on the list price, 2 on what was collected. */
      royalty_method: number
      goods_number_switch: Flag
    }
  }
  integral: PointsSetting
  /** Nothing was saved: an empty list. */
  attendance: AttendanceSetting | []
  subscribe: BookingSettings | []
  /** After how many days without a purchase a member counts as lost. */
  losswarning: { days: number }
  /** Whether a new store has been shown around. */
  guide: { seen: Flag }
}

export interface SettingGroupCalls {
  '/setting': Call<{ key: keyof SettingGroups }, { setting: SettingGroups[keyof SettingGroups] }>
  /** The fields of the group go beside its key; those left out stay as they are. */
  '/setting/post': Call<{ key: keyof SettingGroups; [field: string]: unknown }>
}
