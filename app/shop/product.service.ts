import { Injectable, inject } from '@angular/core';
import { type ProductRecord, productsPath } from '#domain/products';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** All that the shop has, in the order that staff gave it. */
@Injectable({ providedIn: 'root' })
export class ProductService {
  private readonly database = inject(DATABASE);
  readonly products = live(() => this.database.collection<ProductRecord>(productsPath).orderBy('index'), []);
}
