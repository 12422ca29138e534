import type { Call, Flag } from './wire'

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
}

export interface SettingsCalls {
  '/setting': Call<{ key: keyof SettingGroups }, { setting: SettingGroups[keyof SettingGroups] }>
  /** The fields of the group go beside its key; those left out stay as they are. */
  '/setting/post': Call<{ key: keyof SettingGroups; [field: string]: unknown }>
}
